import { useEffect, useMemo, useState } from 'react'
import { clamp } from '../../../shared/numbers.ts'
import type { LogEntry, LogKind } from '../../transcript/log-entry.ts'

/** Rows of the agent's work arrive in bursts, and are shown one after another so that the user can follow them. */
const PACED_KINDS: ReadonlySet<LogKind> = new Set(['tool-call', 'tool-result', 'thinking'])
const PACE_INTERVAL_BEHIND_MS = 110
/** With more hidden rows than this, every row waits for a step of the timer, even what the agent says. */
const MAX_BACKLOG = 60
const BEHIND_MAX_STEP = 2
const ROWS_A_STEP = 40

/** How many rows to show after `revealed`. Rows of the agent's work are added only on a step of the timer. */
export function nextRevealCount(log: readonly LogEntry[], revealed: number, isStep: boolean): number {
  const { length } = log
  if (revealed >= length) return length
  if (length - revealed > MAX_BACKLOG) return isStep ? revealed + BEHIND_MAX_STEP : revealed
  // What is said shows at once, and with it all that came before.
  const said = Math.max(revealed, log.findLastIndex(({ kind }) => !PACED_KINDS.has(kind)) + 1)
  if (!isStep) return said
  const step = Math.ceil((length - said) / ROWS_A_STEP)
  return Math.min(length, said + clamp(step, 1, BEHIND_MAX_STEP))
}

/** The rows to show now. While a run works, they may lag behind the log for a moment. */
export function usePacedLog(log: LogEntry[], isBusy: boolean): LogEntry[] {
  const [revealed, setRevealed] = useState(log.length)
  // A chat that was just loaded shows as a whole, also when a run works in it.
  const isWhole = !isBusy || revealed === 0
  const shown = isWhole ? log.length : nextRevealCount(log, revealed, false)
  if (shown !== revealed) setRevealed(shown)

  useEffect(() => {
    if (shown >= log.length) return
    const timer = setTimeout(() => setRevealed(nextRevealCount(log, shown, true)), PACE_INTERVAL_BEHIND_MS)
    return () => clearTimeout(timer)
  }, [log, shown])
  return useMemo(() => (shown >= log.length ? log : log.slice(0, shown)), [log, shown])
}
