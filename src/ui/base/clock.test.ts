import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createClock } from './clock.ts'

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 })
})
afterEach(() => {
  vi.useRealTimers()
})

test('all views show the same time, and no timer runs without a view', () => {
  const clock = createClock(500)
  vi.advanceTimersByTime(5000)
  expect(clock.getSnapshot()).toBe(6000)

  const seen: number[] = []
  const look = () => clock.subscribe(() => seen.push(clock.getSnapshot()))
  const stops = [look(), look()]
  expect(vi.getTimerCount()).toBe(1)
  vi.advanceTimersByTime(700)
  expect(seen).toEqual([6500, 6500])

  for (const stop of stops) stop()
  expect(vi.getTimerCount()).toBe(0)
})
