import { expect, test } from 'vitest'
import {
  formatAskQuestionResult,
  parseAnswersFromInput,
  parseAskQuestionInput,
  parseAskQuestionResultText,
} from './questions.ts'

const options = [
  { id: 'a', label: 'Sword' },
  { id: 'b', label: 'Bow' },
]
const question = { id: 'q', prompt: 'Which?', options }

test('a questionnaire is read', () => {
  expect(parseAskQuestionInput({ title: ' Weapons ', questions: [{ ...question, allow_multiple: true }] })).toEqual({
    ok: true,
    value: { title: 'Weapons', questions: [{ ...question, allowMultiple: true }] },
  })
})

test.each([
  [[], 'questions must be a non-empty array'],
  [['Which?'], 'each question must be an object'],
  [[{ ...question, id: ' ' }], 'each question needs a non-empty id'],
  [[{ ...question, prompt: '' }], 'question "q" needs a non-empty prompt'],
  [[{ ...question, options: options.slice(1) }], 'question "q" needs at least 2 options'],
  [[{ ...question, options: ['a', 'b'] }], 'question "q" has an invalid option'],
  [[{ ...question, options: [{ label: 'x' }, ...options] }], 'question "q" has an option without an id'],
  [[{ ...question, options: [{ id: 'a' }, ...options] }], 'question "q" option "a" needs a label'],
  [
    [question, { ...question, options: [...options, { id: '__freeform_other__', label: 'Other' }] }],
    'question "q" must not include the reserved Other option id',
  ],
])('the questions %j are refused', (questions, error) => {
  expect(parseAskQuestionInput({ questions })).toEqual({ ok: false, error })
})

test.each([
  [{ selectedOptionIds: ['a', 4, 'b'] }, 'Selected option(s) a, b'],
  [
    { selectedOptionIds: ['a', '__freeform_other__'], freeformText: ' or a spear ' },
    'Selected option(s) a, freeform: or a spear',
  ],
  [{ selectedOptionIds: ['__freeform_other__'], freeformText: 'A spear' }, 'A spear'],
  [{ freeformText: 4 }, 'No answer provided'],
])('the answer %j reads %s', (answer, text) => {
  const answers = parseAnswersFromInput({ answers: [{ questionId: 'q', ...answer }, 'x', {}] })
  expect(formatAskQuestionResult(answers ?? [])).toBe(`User questions responses:\nQuestion q: ${text}`)
})

test.each([
  ['Questions skipped by the user, continue with what you have', { kind: 'skipped' }],
  ['User questions responses:\nnone', undefined],
  ['Question one: a', undefined],
  [
    'User questions responses:\nQuestion a: b: c',
    { kind: 'answered', answers: [{ questionId: 'a', selectedOptionIds: [], freeformText: 'b: c' }] },
  ],
])('the result %j reads as %j', (text, expected) => {
  expect(parseAskQuestionResultText(text)).toEqual(expected)
})
