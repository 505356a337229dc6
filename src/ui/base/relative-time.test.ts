/*
 * Checks the two wordings of an age at their borders: `formatRelativeTime` rounds down, while
 * `relativeTime` rounds to the nearest unit.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { formatRelativeTime, relativeTime } from './relative-time.ts'

afterEach(() => {
  vi.useRealTimers()
})

const S = 1000
const M = 60 * S
const H = 60 * M
const D = 24 * H

// A time in the future counts as now. Days are spans of 24 hours and not calendar days, so 47
// hours ago is still 'yesterday'.
test.each([
  [-5 * H, 'just now'],
  [59 * S, 'just now'],
  [60 * S, '1m ago'],
  [59 * M + 59 * S, '59m ago'],
  [60 * M, '1h ago'],
  [D - M, '23h ago'],
  [D, 'yesterday'],
  [2 * D - H, 'yesterday'],
  [2 * D, '2d ago'],
  [7 * D - H, '6d ago'],
])('%d ms ago is %s', (ago, text) => {
  expect(formatRelativeTime(new Date(2026, 2, 12).getTime() - ago, new Date(2026, 2, 12).getTime())).toBe(text)
})

test('after a week the date is shown', () => {
  const then = new Date(2026, 2, 5)
  // 24 hours each: where the clocks change, seven calendar days may be an hour short.
  expect(formatRelativeTime(then.getTime(), then.getTime() + 7 * D)).toBe(
    then.toLocaleDateString(undefined, { month: 'short', day: 'numeric' }),
  )
})

// Rounding happens at each step: 89 minutes are 1.48 hours and give 1h, 90 are 1.5 and give 2h,
// and 23.5 hours become 24 and so 1d.
test.each([
  [-5 * M, 'just now'],
  [29 * S, 'just now'],
  [30 * S, '1m ago'],
  [59.5 * M, '1h ago'],
  [89 * M, '1h ago'],
  [90 * M, '2h ago'],
  [23.5 * H, '1d ago'],
  [36 * H, '2d ago'],
])('in a list, %d ms ago is %s', (ago, text) => {
  // `relativeTime` reads the clock itself, so it must stand still for the exact borders to hold.
  vi.useFakeTimers({ now: 1e12 })
  expect(relativeTime(Date.now() - ago)).toBe(text)
})
