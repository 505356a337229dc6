/*
 * Tests two ways of reading a task list. `parseTaskListItems` refuses the whole list over one bad
 * item and says which, and only a list that passes reaches `formatTaskListAck`;
 * `normalizeTodoItems` keeps what it can use.
 */
import { expect, test } from 'vitest'
import { formatTaskListAck, normalizeTodoItems, parseTaskListItems } from './checklist.ts'

const item = (status: string) => ({ content: 'Add shop', activeForm: 'Adding shop', status })

// The number of items in progress picks the hint: none asks for one, one gets the bare count, two
// bring a warning.
test.each([
  [['Add shop ', 'x'.repeat(300)], 'ok 2 — mark the current step in_progress.'],
  [[item('in_progress'), item('pending')], 'ok 2'],
  [[item('in_progress'), item('in_progress'), item('pending')], /^ok 3 — more than one item/],
  [[item('completed')], 'All 1 items completed — checklist cleared.'],
  [[], 'Checklist cleared.'],
  [undefined, 'items must be an array (empty ends the checklist)'],
  [Array(21).fill('x'), 'items must be at most 20'],
  [[' '], 'items[0] must be a non-empty string'],
  [[4], 'items[0] must be an object with content, activeForm, status'],
  [['x', { status: 'pending' }], 'items[1].content must be a non-empty string'],
  [[item('done')], 'items[0].status must be one of: pending, in_progress, completed'],
])('the list %j answers %s', (items, answer) => {
  const parsed = parseTaskListItems({ items })
  // `toMatch` looks for a string anywhere in the answer, so 'ok 2' does not rule out text after
  // it.
  expect(parsed.ok ? formatTaskListAck(parsed.value) : parsed.error).toMatch(answer)
})

test('an item says the same while it runs unless told otherwise', () => {
  expect(
    parseTaskListItems({ items: ['x'.repeat(300), { content: ' Wire ', activeForm: ' ', status: 'pending' }] }),
  ).toEqual({
    ok: true,
    value: [
      { content: 'x'.repeat(200), activeForm: 'x'.repeat(200), status: 'pending' },
      { content: 'Wire', activeForm: 'Wire', status: 'pending' },
    ],
  })
})

test('one bad item does not cost the others', () => {
  // Two of four remain, though 'done' alone makes `parseTaskListItems` fail.
  expect(normalizeTodoItems([item('pending'), item('done'), 'Wire', 4])).toHaveLength(2)
  expect(normalizeTodoItems({ items: [] })).toEqual([])
})
