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
  expect(stepRecall(key, { recall, input, unfinished: [] }, prompts, caret)?.input).toBe(expected)
})

test('a text is held from the first step up to the last step down', () => {
  const up = stepRecall('ArrowUp', { input: 'half a thought', unfinished: [] }, prompts, START)
  const further = up && stepRecall('ArrowUp', up, prompts, END)
  expect(further).toEqual({ recall: at(1), input: 'oldest', unfinished: ['half a thought'] })
  expect(stepRecall('ArrowUp', { input: '', unfinished: [] }, [], START)).toBeUndefined()
})

test('what gave way to an earlier prompt counts as the newest one until it is in the field again, or sent', () => {
  const start = { input: 'a third', unfinished: ['a second', 'a first', 'oldest'] }
  const up = stepRecall('ArrowUp', start, prompts, START)
  expect(up).toMatchObject({ input: 'a second', unfinished: ['a third', 'a second', 'a first'] })
  expect(up && stepRecall('ArrowDown', up, prompts, END)).toEqual({
    input: 'a third',
    unfinished: ['a second', 'a first'],
  })
  // A prompt that was sent is none, nor is an empty field.
  for (const input of ['newest ', ' ']) {
    expect(stepRecall('ArrowUp', { input, unfinished: [] }, prompts, START)?.unfinished).toEqual([])
  }
})

test('a recalled prompt that an undo has taken out of the chat since does not get lost', () => {
  const down = stepRecall('ArrowDown', { recall: at(0), input: 'undone', unfinished: ['half a thought'] }, prompts, END)
  expect(down).toEqual({ input: 'half a thought', unfinished: ['undone'] })
  expect(down && stepRecall('ArrowUp', down, prompts, START)?.input).toBe('undone')
})
