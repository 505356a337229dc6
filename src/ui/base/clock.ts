import { useEffect, useReducer, useState, useSyncExternalStore } from 'react'

/** A clock that many views read and that runs only while one of them looks. */
export function createClock(intervalMs: number, now: () => number = Date.now) {
  const listeners = new Set<() => void>()
  let timer: ReturnType<typeof setInterval> | undefined
  let time = now()

  const tick = () => {
    time = now()
    for (const tell of [...listeners]) tell()
  }

  return {
    subscribe(tell: () => void): () => void {
      if (!timer) {
        time = now()
        timer = setInterval(tick, intervalMs)
      }
      listeners.add(tell)
      return () => {
        listeners.delete(tell)
        if (listeners.size > 0) return
        clearInterval(timer)
        timer = undefined
      }
    },
    /** The time of the last tick. While the clock stands still it is renewed once it would be a tick late. */
    getSnapshot(): number {
      if (!timer && now() - time >= intervalMs) time = now()
      return time
    },
  }
}

const CLOCK_INTERVAL_MS = 30_000
const clock = createClock(CLOCK_INTERVAL_MS)

/** For times in words, such as "3m ago": all of them move on together. */
export const useSharedNow = (): number => useSyncExternalStore(clock.subscribe, clock.getSnapshot)

/** For running times: renewed every second while something runs, then left as it was. */
export function useTickingNow(running: boolean): number {
  const [now, setNow] = useState(Date.now)
  useEffect(() => {
    if (!running) return
    const tick = () => setNow(Date.now())
    tick()
    const timer = setInterval(tick, 1000)
    return () => clearInterval(timer)
  }, [running])
  return now
}

/** For what time alone changes: draws the view once more when the time has come, and never for an infinite one. */
export function useDrawAgainAt(time: number): void {
  const [, drawAgain] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    if (!Number.isFinite(time)) return
    const timer = setTimeout(drawAgain, Math.max(0, time - Date.now()))
    return () => clearTimeout(timer)
  })
}
