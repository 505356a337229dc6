/*
 * Tests the tracker with clock values passed in, so that no result depends on the real time.
 */
import { expect, test } from 'vitest'
import { createActiveDurationTracker } from './active-time.ts'

const SECOND = 1000

test('a pause lasts from the first reason to the last, and counts only where it overlaps', () => {
  const time = createActiveDurationTracker()
  time.setPaused('frozen', false, 5 * SECOND)
  time.setPaused('review', true, 10 * SECOND)
  time.setPaused('hidden', true, 20 * SECOND)
  // The pause is open since 10, and a repeated reason does not move its start.
  time.setPaused('hidden', true, 25 * SECOND)
  time.setPaused('review', false, 30 * SECOND)
  // "hidden" still holds the pause open: 35 less the 25 since 10.
  expect(time.elapsed(0, 35 * SECOND)).toBe(10 * SECOND)
  time.setPaused('hidden', false, 40 * SECOND)
  expect(time.elapsed(0, 60 * SECOND)).toBe(30 * SECOND)
  // Only 15 to 40 of the pause counts: 45 less 25.
  expect(time.elapsed(15 * SECOND, 60 * SECOND)).toBe(20 * SECOND)
  expect(time.elapsed(60 * SECOND, 10 * SECOND)).toBe(0)
})

test('a new run ends the pause but remembers it, unless it ended before the chat began', () => {
  const time = createActiveDurationTracker()
  time.setPaused('plan', true, 10)
  time.reset(0, 30)
  expect(time.elapsed(0, 100)).toBe(80)
  // The pause ended at 30, not after it, so it is dropped.
  time.reset(30, 100)
  expect(time.elapsed(0, 100)).toBe(100)
})
