/*
 * Pins down where matches start and how an index moves through a list, with empty lists and
 * missing positions included.
 */
import { expect, test } from 'vitest'
import { clampIndex, findMatchesInText, stepIndex } from './find-matches.ts'

// In "aaaa" the search goes on after each match, hence 0 and 2 but not 1. The dotted capital grows
// in lower case, so no places are given.
test.each([
  ['The door and the DOOR', 'door', [4, 17]],
  ['aaaa', 'aa', [0, 2]],
  ['a  b', '  ', [1]],
  ['anything', '', []],
  ['İstanbul', 'stan', []],
  ['istanbul', 'İ', []],
])('in "%s", "%s" stands at %j', (text, query, starts) => {
  const matches = findMatchesInText(text, query)
  expect(matches.map(({ start }) => start)).toEqual(starts)
  for (const { start, end } of matches) expect(text.slice(start, end).toLowerCase()).toBe(query.toLowerCase())
})

test.each([
  [0, 3, 1, 2],
  [2, 3, 0, 1],
  [-1, 3, 0, 2],
  [-1, 0, -1, -1],
])('from match %i of %i on to %i and back to %i', (current, total, next, previous) => {
  expect([stepIndex(current, total, 1), stepIndex(current, total, -1)]).toEqual([next, previous])
})

test('a shorter list keeps the place as far as it goes', () => {
  expect([clampIndex(5, 3), clampIndex(1, 3), clampIndex(-1, 3), clampIndex(4, 0)]).toEqual([2, 1, 0, -1])
})
