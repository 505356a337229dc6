/*
 * Checks that reuseUnchanged returns the earlier objects where nothing changed, and data equal to
 * the new state everywhere else.
 */
import { expect, test } from 'vitest'
import { reuseUnchanged } from './reuse-unchanged.ts'

test('only what changed is new', () => {
  const before = { chats: [{ id: 1, marks: ['a'] }, { id: 2 }], name: 'Shop' }
  const same = structuredClone(before)
  expect(reuseUnchanged(before, same)).toBe(before)

  // Entries are compared by index, so the inserted chat moves { id: 2 } away from its old partner
  // and only the first chat keeps its identity.
  const next = reuseUnchanged(before, { chats: [{ id: 1, marks: ['a'] }, { id: 3 }, { id: 2 }], name: 'Shop' })
  expect(next).toEqual({ chats: [{ id: 1, marks: ['a'] }, { id: 3 }, { id: 2 }], name: 'Shop' })
  expect(next.chats[0]).toBe(before.chats[0])
})

test.each([
  [[1, 2], [1]],
  [{ a: 1, b: undefined }, { a: 1 }],
  [{ a: 1 }, { b: 1 }],
  [{}, []],
  [null, {}],
  [undefined, null],
])('%j becomes %j', (before, next) => {
  expect(reuseUnchanged(before, next)).toStrictEqual(next)
})
