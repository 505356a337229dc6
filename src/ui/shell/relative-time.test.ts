/*
 * Pins the wording for past times, from "just now" to a plain date after a week.
 */
import { expect, test } from 'vitest'
import { formatRelativeTime } from './relative-time.ts'

const S = 1000
const M = 60 * S
const H = 60 * M
const D = 24 * H

// Ages are rounded down: 47 hours are still "yesterday". A time in the future counts as "just
// now".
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
  // Formatting the expected date here too keeps the test independent of the machine's language.
  expect(formatRelativeTime(new Date(2026, 2, 5).getTime(), new Date(2026, 2, 12).getTime())).toBe(
    new Date(2026, 2, 5).toLocaleDateString(undefined, { month: 'short', day: 'numeric' }),
  )
})
