/*
 * Drives the hook with fake timers and the window's own events, to pin down when a drop is
 * reported.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import { useOnlineStatus } from './online-status.ts'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

test('only a lasting drop counts as offline, and the return counts at once', async () => {
  const { result, act } = await renderHook(useOnlineStatus)
  // Time passes first and the event follows, so the milliseconds count from the event before.
  const after = async (ms: number, news?: 'online' | 'offline') => {
    await act(() => {
      vi.advanceTimersByTime(ms)
      if (news) window.dispatchEvent(new Event(news))
    })
    return result.current
  }
  await after(0, 'offline')
  await after(2000, 'online')
  expect(await after(5000)).toBe(true)

  await after(0, 'offline')
  // The second event starts the wait again: 4499 ms after the first one the user still counts as
  // online.
  await after(2000, 'offline')
  expect(await after(2499)).toBe(true)
  expect(await after(1)).toBe(false)
  expect(await after(0, 'online')).toBe(true)
})
