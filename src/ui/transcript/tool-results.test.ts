/*
 * Checks that results find their calls by `toolUseId`, both when the rows are reordered and when
 * one is looked up by index. The shared rows are compared by content, except where the very same
 * array must come back.
 */
import { expect, test } from 'vitest'
import { call, result, row } from '../testing/log-rows-fixture.ts'
import { reorderStrandedToolResults, resultsIn } from './tool-results.ts'

const [a, b] = [call('glob', {}, { toolUseId: 'a' }), call('glob', {}, { toolUseId: 'b' })]
const [ofA, ofB] = [result('A', { toolUseId: 'a' }), result('B', { toolUseId: 'b' })]
const picture = row('ui-screenshot')
const nameless = result('x')

test.each([
  [
    [a, b, ofA, ofB],
    [a, ofA, b, ofB],
  ],
  [
    [a, picture, ofA],
    [a, ofA, picture],
  ],
  [
    [ofB, a, ofA],
    [a, ofA, ofB],
  ],
  [
    [a, nameless, ofA],
    [a, ofA, nameless],
  ],
])('%#: results stand behind their calls', (rows, ordered) => {
  expect(reorderStrandedToolResults(rows)).toEqual(ordered)
})

test('a list in order stays the same list', () => {
  const rows = [a, ofA, b]
  expect(reorderStrandedToolResults(rows)).toBe(rows)
})

// Without an id the next row that is no media decides: the picture is skipped to reach `nameless`,
// while the call `b` ends the search.
test.each([
  [[a, b, ofA], true],
  [[a, b, ofB], false],
  [[call('glob', {}, { toolUseId: undefined }), picture, nameless], true],
  [[call('glob', {}, { toolUseId: undefined }), b, nameless], false],
])('%#: the first call was answered: %s', (rows, answered) => {
  expect(resultsIn(rows)(0) !== undefined).toBe(answered)
})
