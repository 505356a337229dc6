export interface RestartPolicyOptions {
  baseMs?: number
  maxMs?: number
  maxQuickFailures?: number
  /** A process that ran this long was healthy. */
  stableMs?: number
}

export type Restart = { action: 'restart'; delayMs: number } | { action: 'give-up' }

/** Restarts a process after ever longer pauses, and gives up when it keeps failing. */
export function createRestartPolicy({
  baseMs = 500,
  maxMs = 10_000,
  maxQuickFailures = 3,
  stableMs = 30_000,
}: RestartPolicyOptions = {}) {
  let failures = 0
  return {
    onExit(startedAtMs: number, nowMs: number): Restart {
      if (nowMs - startedAtMs >= stableMs) failures = 0
      failures += 1
      if (failures >= maxQuickFailures) return { action: 'give-up' }
      return { action: 'restart', delayMs: Math.min(maxMs, baseMs * 2 ** (failures - 1)) }
    },
    reset() {
      failures = 0
    },
  }
}
