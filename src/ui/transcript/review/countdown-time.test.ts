/*
 * Runs both functions in a row with the clock at 1000: 2001 ms left round up to 3 s, and 9000 are
 * cut to the delay, 5 s.
 */
import { expect, test } from 'vitest'
import { planModeRemainingMs, planModeRemainingSeconds } from './countdown-time.ts'

test.each([
  [2001, 5000, 3],
  [9000, 5000, 5],
  [-50, 5000, 0],
  [Number.NaN, 5000, 5],
  [Number.NaN, -1, 0],
])('a countdown that ends in %i ms of %i shows %i s', (ahead, delayMs, seconds) => {
  expect(planModeRemainingSeconds(planModeRemainingMs(1000 + ahead, delayMs, 1000))).toBe(seconds)
})
