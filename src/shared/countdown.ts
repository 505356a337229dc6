import { sleep as realSleep } from './timing.ts'

export interface CountdownClock {
  now?: () => number
  sleep?: typeof realSleep
}

/** Calls `act` once this time has passed. Time during which the countdown is held does not count. */
export function startCountdown(
  ms: number,
  act: () => void,
  { now = Date.now, sleep = realSleep }: CountdownClock = {},
) {
  let leftMs = ms
  let running: { since: number; stop: AbortController } | undefined

  const countdown = {
    hold() {
      if (!running) return
      running.stop.abort()
      leftMs = Math.max(0, leftMs - (now() - running.since))
      running = undefined
    },
    go() {
      if (running) return
      const stop = new AbortController()
      running = { since: now(), stop }
      void sleep(leftMs, stop.signal).then(() => {
        if (!stop.signal.aborted) act()
      })
    },
  }
  countdown.go()
  return countdown
}

export type Countdown = ReturnType<typeof startCountdown>
