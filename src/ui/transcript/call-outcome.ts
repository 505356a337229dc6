import {
  CALL_DISCONNECTED,
  CALL_PLAN_DISCARDED,
  CALL_PLAN_LEFT,
  CALL_REJECTED,
  CALL_STOPPED,
  CALL_UNKNOWN,
} from '../../shared/chats.ts'
import { hasSideEffects } from '../../shared/tool-names.ts'
import type { LogEntry } from './log-entry.ts'
import { toolOf } from './tool-call.ts'

/** What became of a tool call. "unknown": it went to Studio, and nobody saw it end. */
export type CallOutcome = 'running' | 'done' | 'failed' | 'never-run' | 'unknown'

type Result = Pick<LogEntry, 'text' | 'toolError' | 'outcomeUnknown'>

/** Whether the run ended before the call had a result, so that this text only stands in for one. */
export const isCutOff = ({ text }: Result): boolean => text === CALL_STOPPED || text === CALL_DISCONNECTED

/** What the user wrote on what to do instead when turning the call down. */
export const rejectionNoteOf = ({ text }: Result): string | undefined =>
  text.startsWith(`${CALL_REJECTED}:`) ? text.slice(CALL_REJECTED.length + 1).trim() : undefined

const isDiscardedPlan = ({ text, toolError }: Result): boolean =>
  toolError === true && (text.startsWith(CALL_PLAN_DISCARDED) || text.startsWith(CALL_PLAN_LEFT))

/** Steps, summaries, the edit bar and the undo dialog all go by this. */
export function outcomeOf(result: Result | undefined): CallOutcome {
  if (!result) return 'running'
  if (result.outcomeUnknown) return 'unknown'
  const isRejected = result.text === CALL_REJECTED || rejectionNoteOf(result) !== undefined
  if (isRejected || isCutOff(result) || isDiscardedPlan(result)) return 'never-run'
  return result.toolError ? 'failed' : 'done'
}

/** The result of a call that has none although its run is over, as after a crash. */
export const missingResultOf = (call: LogEntry, cutOffText = CALL_STOPPED): Result =>
  hasSideEffects(toolOf(call))
    ? { text: CALL_UNKNOWN, toolError: true, outcomeUnknown: true }
    : { text: cutOffText, toolError: true }
