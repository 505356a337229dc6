import type { LogEntry } from '../transcript/log-entry.ts'

/** The text of the row that marks where plan mode was turned on. */
export const PLAN_MODE_MARKER_TEXT = 'on'

const isPlanSwitchEntry = ({ kind, text }: LogEntry) =>
  kind === 'plan-mode' || (kind === 'tool-call' && text === 'enter_plan_mode')

/** The newest place in the log where plan mode was turned on; only there it can be left again. */
export const latestPlanSwitchId = (log: readonly LogEntry[]): string | undefined => log.findLast(isPlanSwitchEntry)?.id

interface PlanModeChange {
  prev: boolean
  next: boolean
  logLength: number
  /** The chat was only loaded. */
  fromLoad: boolean
  busy: boolean
}

/** Whether the change deserves a row: a run that switches shows it as its own step. */
export const shouldAppendPlanModeMarker = ({ prev, next, logLength, fromLoad, busy }: PlanModeChange): boolean =>
  !prev && next && logLength > 0 && !fromLoad && !busy

export const findPlanEntryIndex = (log: readonly LogEntry[], planId: string): number =>
  log.findIndex(({ kind, toolUseId }) => kind === 'plan' && toolUseId === planId)

/** The agent's session after the rows from this index on are gone: kept, from the last run before them, or dropped. */
export function planSessionAfterRemoval(
  log: readonly LogEntry[],
  index: number,
): { keepSession: boolean; resumeAt?: string } {
  const before = log.slice(0, index).findLast(({ kind, runId }) => kind === 'user' && runId)
  return before ? { keepSession: true, resumeAt: before.chainUuid } : { keepSession: false }
}
