/** Why a chat's work stands still: the user is asked, or nobody can look. */
export type PauseReason = 'review' | 'plan' | 'hidden' | 'frozen'

const overlapMs = (from: number, to: number, pausedFrom: number, pausedTo: number) =>
  Math.max(0, Math.min(to, pausedTo) - Math.max(from, pausedFrom))

/** Measures how long the agent really worked: the time on the clock without the pauses. */
export function createActiveDurationTracker() {
  const reasons = new Set<PauseReason>()
  let completed: { from: number; to: number }[] = []
  let currentStart: number | undefined

  function endPause(now: number) {
    if (currentStart !== undefined) completed.push({ from: currentStart, to: now })
    currentStart = undefined
  }

  function pausedMs(anchor: number, end = Date.now()): number {
    const open = currentStart === undefined ? 0 : overlapMs(anchor, end, currentStart, end)
    return completed.reduce((sum, { from, to }) => sum + overlapMs(anchor, end, from, to), open)
  }

  return {
    pausedMs,
    elapsed: (anchor: number, end = Date.now()): number => Math.max(0, end - anchor - pausedMs(anchor, end)),

    /** Adds a pause that the main process has measured, and that ends now. */
    addPause: (ms: number, now = Date.now()) => void completed.push({ from: now - ms, to: now }),

    /** A pause lasts from the first reason that comes to the last one that goes. */
    setPaused(reason: PauseReason, paused: boolean, now = Date.now()) {
      if (paused) reasons.add(reason)
      else reasons.delete(reason)
      if (reasons.size === 0) endPause(now)
      else currentStart ??= now
    },

    /** Called before a new run: ends the last run's pause, and forgets the pauses from before the chat's first row. */
    reset(oldestAnchor?: number, now = Date.now()) {
      endPause(now)
      reasons.clear()
      if (oldestAnchor !== undefined) completed = completed.filter(({ to }) => to > oldestAnchor)
    },
  }
}

export type ActiveDurationTracker = ReturnType<typeof createActiveDurationTracker>
