import { expect, test } from 'vitest'
import { row } from '../../testing/log-rows-fixture.ts'
import { promptsOf, type Recall, stepRecall } from './prompt-recall.ts'

const prompts = promptsOf([
  row('user', 'oldest'),
  row('assistant', 'An answer'),
  row('user', 'See the attached image(s).'),
  row('user', 'newest\n\n<plan_ref id="p" title="Doors"/>'),
])
const START = { atStart: true, atEnd: false }
const END = { atStart: false, atEnd: true }
const MIDDLE = { atStart: false, atEnd: false }
const at = (index: number): Recall => ({ index, held: 'half a thought' })

test.each([
  ['up from an empty field', 'ArrowUp', undefined, '', START, 'newest'],
  ['up from the very start of a text', 'ArrowUp', undefined, 'half a thought', START, 'newest'],
  ['up in the middle of a text', 'ArrowUp', undefined, 'half a thought', MIDDLE, undefined],
  ['up once more', 'ArrowUp', at(0), 'newest', END, 'oldest'],
  ['up at the oldest prompt', 'ArrowUp', at(1), 'oldest', END, undefined],
  ['down from the end', 'ArrowDown', at(1), 'oldest', END, 'newest'],
  ['down past the newest', 'ArrowDown', at(0), 'newest', END, 'half a thought'],
  ['down within a prompt', 'ArrowDown', at(0), 'newest', MIDDLE, undefined],
  ['down without a recall', 'ArrowDown', undefined, 'half a thought', END, undefined],
] as const)('%s', (_, key, recall, input, caret, expected) => {
  expect(stepRecall(key, { recall, input }, prompts, caret)?.input).toBe(expected)
})

test('a text is held from the first step up to the last step down', () => {
  const up = stepRecall('ArrowUp', { input: 'half a thought' }, prompts, START)
  const further = stepRecall('ArrowUp', up ?? { input: '' }, prompts, END)
  expect(further).toEqual({ recall: at(1), input: 'oldest' })
  expect(stepRecall('ArrowUp', { input: '' }, [], START)).toBeUndefined()
})
