/*
 * Drives the poller with fake timers and an in-memory window, and records the minute of each
 * refresh.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { createMemoryShell } from '../../../platform/memory/shell.ts'
import { startConfigPolling } from './config-poller.ts'

test('the configuration is polled hourly in the background, and quarter-hourly while the user works', () => {
  vi.useFakeTimers({ now: 0 })
  onTestFinished(() => void vi.useRealTimers())
  const shell = createMemoryShell()
  const window = shell.desktop.openWindow()
  const minutes: number[] = []
  const stop = startConfigPolling(shell, () => minutes.push(Date.now() / 60_000))
  const at = (minute: number) => vi.advanceTimersByTime(minute * 60_000 - Date.now())
  const visit = () => {
    window.show()
    window.focus()
  }

  at(70)
  visit()
  window.minimize()
  at(80)
  window.restore()
  visit()
  at(110)
  stop()
  at(300)
  visit()
  // The tick at 60 is the idle one. Focus at 70 comes too early, at 80 it is twenty minutes old
  // and refreshes, and the ticks at 90 and 105 find the window active.
  expect(minutes).toEqual([60, 80, 90, 105])
})
