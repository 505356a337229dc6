/*
 * Checks that sharing returns the earlier object for an equal copy, keeps an unchanged entry of a
 * changed list, and otherwise gives the new data.
 */
import { expect, test } from 'vitest'
import { sharing } from './sharing.ts'

test('only what changed is new', () => {
  const before = { chats: [{ id: 1, marks: ['a'] }, { id: 2 }], name: 'Shop' }
  const same = structuredClone(before)
  expect(sharing(before, same)).toBe(before)

  const next = sharing(before, { chats: [{ id: 1, marks: ['a'] }, { id: 3 }, { id: 2 }], name: 'Shop' })
  expect(next).toEqual({ chats: [{ id: 1, marks: ['a'] }, { id: 3 }, { id: 2 }], name: 'Shop' })
  expect(next.chats[0]).toBe(before.chats[0])
})

// The comparison is strict because toEqual would accept { a: 1, b: undefined } for { a: 1 }.
test.each([
  [[1, 2], [1]],
  [{ a: 1, b: undefined }, { a: 1 }],
  [{ a: 1 }, { b: 1 }],
  [{}, []],
  [null, {}],
  [undefined, null],
])('%j becomes %j', (before, next) => {
  expect(sharing(before, next)).toStrictEqual(next)
})
