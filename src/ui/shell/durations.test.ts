/*
 * Pins the rounding to whole seconds, the minimum of 1s and the leaving out of zero units.
 */
import { expect, test } from 'vitest'
import { formatWorkedDuration } from './durations.ts'

test.each([
  [0, '1s'],
  [1499, '1s'],
  [1500, '2s'],
  [59_499, '59s'],
  [59_500, '1m'],
  [61_000, '1m 1s'],
  [3_600_000, '1h'],
  [3_601_000, '1h 1s'],
  [3_660_000, '1h 1m'],
  [3_661_000, '1h 1m 1s'],
])('%i ms is %s', (ms, text) => {
  expect(formatWorkedDuration(ms)).toBe(text)
})
