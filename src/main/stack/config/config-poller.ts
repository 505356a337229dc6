/*
 * Calls the given refresh from a timer and on window focus, both measured against the time of the
 * last call.
 */
import type { Shell, Unsubscribe } from '../../../platform/shell.ts'

const CONFIG_REFRESH_INTERVAL_MS = 900_000
const CONFIG_IDLE_INTERVAL_MS = 3_600_000

/** Refreshes the configuration often while the user works, and rarely in the background. Starting counts as a fetch. */
export function startConfigPolling(
  { app, windows }: Pick<Shell, 'app' | 'windows'>,
  refresh: () => unknown,
): Unsubscribe {
  let lastFetchAtMs = Date.now()

  const isActive = () =>
    windows.all().some((window) => window.isVisible() && !window.isMinimized() && window.isFocused())

  function refreshIfOlderThan(ageMs: number) {
    if (Date.now() - lastFetchAtMs < ageMs) return
    lastFetchAtMs = Date.now()
    refresh()
  }

  // An active window refreshes on every tick, since no age is below minus infinity; otherwise an
  // hour must have passed. unref keeps the timer from holding the process open.
  const timer = setInterval(
    () => refreshIfOlderThan(isActive() ? Number.NEGATIVE_INFINITY : CONFIG_IDLE_INTERVAL_MS),
    CONFIG_REFRESH_INTERVAL_MS,
  ).unref()
  const unsubscribe = app.on('window-focus', () => refreshIfOlderThan(CONFIG_REFRESH_INTERVAL_MS))

  return () => {
    clearInterval(timer)
    unsubscribe()
  }
}
