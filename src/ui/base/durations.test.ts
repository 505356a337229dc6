import { expect, test } from 'vitest'
import { formatDuration, formatWorkedDuration } from './durations.ts'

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

test.each([
  [59_999, '59s'],
  [60_000, '1m 00s'],
  [65_400, '1m 05s'],
  [3_599_000, '59m 59s'],
  [3_600_000, '1h 00m'],
  [7_500_000, '2h 05m'],
])('a subagent at work for %i ms shows %s', (ms, text) => {
  expect(formatDuration(ms)).toBe(text)
})
