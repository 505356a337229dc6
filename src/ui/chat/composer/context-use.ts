import { effectiveContextWindow } from '../../../shared/context-window.ts'
import { clamp } from '../../../shared/numbers.ts'

export type ContextNudge = 'none' | 'soft' | 'strong'

/** How urgently a chat of this length should be compacted or left for a new one. */
export function contextNudgeLevel(contextTokens?: number, contextWindow?: number): ContextNudge {
  if (!contextTokens || contextTokens < 0 || contextWindow === undefined) return 'none'
  const used = contextTokens / effectiveContextWindow(contextWindow)
  if (used >= 0.6) return 'strong'
  return used >= 0.4 ? 'soft' : 'none'
}

/** Rounds, but gives 0 and 100 only for exactly those values. */
export function shownPct(pct: number): number {
  if (pct > 0 && pct < 1) return 1
  if (pct > 99 && pct < 100) return 99
  return clamp(Math.round(pct), 0, 100)
}

/** Such as "85k" or "1.5M". */
export function compactTokens(count: number): string {
  if (count >= 1_000_000) return `${Math.round(count / 100_000) / 10}M`
  return count >= 1000 ? `${Math.round(count / 1000)}k` : String(Math.round(count))
}
