import { expect, test } from 'vitest'
import { FREEFORM_OPTION_ID, formatAskQuestionResult, parseAskQuestionResultText } from '../../../shared/questions.ts'
import type { AskedQuestion } from '../../../shared/reviews.ts'
import { buildAskQuestionTranscriptItems } from '../cards/given-answers.ts'
import { allAnswered, buildAnswers, nextUnansweredIndex, toggleSelection } from './answer-sheet.ts'

const question = (id: string): AskedQuestion => ({
  id,
  prompt: `${id}?`,
  options: [
    { id: 'a', label: 'Red' },
    { id: 'b', label: 'Blue' },
  ],
  allowMultiple: false,
})
const questions = ['one', 'two', 'three'].map(question)

test.each([
  [['a'], 'a', false, []],
  [['a'], 'b', false, ['b']],
  [['a'], 'b', true, ['a', 'b']],
  [['a', 'b'], 'a', true, ['b']],
])('%j with a pick of %s (several allowed: %s)', (current, picked, several, next) => {
  expect(toggleSelection(current, picked, several)).toEqual(next)
})

test('the next open question follows, and from the last one the search starts over', () => {
  expect(nextUnansweredIndex(questions, 'one', { one: ['a'] })).toBe(1)
  expect(nextUnansweredIndex(questions, 'three', { one: ['a'], three: ['a'] })).toBe(1)
  expect(nextUnansweredIndex(questions, 'two', { one: ['a'], two: ['a'], three: ['a'] })).toBe(-1)
  expect(allAnswered(questions, { one: ['a'], two: [], three: ['a'] })).toBe(false)
})

test('answers can be read back from the tool result that holds them', () => {
  const answers = buildAnswers(questions, {
    selections: { one: ['a', 'b'], two: [FREEFORM_OPTION_ID], three: [FREEFORM_OPTION_ID] },
    typed: { one: ' x, y ', two: 'first line\n\nlast line: done', three: ' ' },
  })
  const read = parseAskQuestionResultText(formatAskQuestionResult(answers))
  expect(buildAskQuestionTranscriptItems(questions, read?.kind === 'answered' ? read.answers : [])).toEqual([
    { questionPrompt: 'one?', selectedAnswers: ['Red', 'Blue', 'x, y'] },
    { questionPrompt: 'two?', selectedAnswers: ['first line\n\nlast line: done'] },
  ])
})
