/** The time left of a countdown, which starts anew when its end is unknown. */
export function planModeRemainingMs(deadline: number, delayMs: number, now: number): number {
  const left = Number.isFinite(deadline) ? Math.min(deadline - now, delayMs) : delayMs
  return Math.max(0, left)
}

export const planModeRemainingSeconds = (ms: number): number => Math.max(0, Math.ceil(ms / 1000))
