import { cutHead } from '../../../shared/text.ts'
import { outcomeOf } from '../call-outcome.ts'
import type { LogEntry } from '../log-entry.ts'
import type { ActionCategory } from './categories.ts'
import type { Action } from './wording.ts'

/** One tool call as the transcript shows it. */
export interface ActionOp extends Action {
  call: LogEntry
  /** Missing while the call runs. */
  result?: LogEntry
  /** The tool's own name, without its server. */
  tool: string
  category: ActionCategory
  /** What the opened row shows; a row without it does not open. */
  expandable?: 'edit' | 'memory' | 'command'
  /** The rows of the subagent that this call started. */
  subEntries?: LogEntry[]
  /** How many errors a playtest brought up. */
  playErrors?: number
  /** What a playtest that did not pass came to, such as "2 checks failed". */
  playFailure?: string
  /** The error of the failed attempt that this call repeats. */
  priorFailure?: string
}

/** A thought or a tool call of a run. */
export type RunItem = { kind: 'thought'; entry: LogEntry } | { kind: 'action'; op: ActionOp }

export const actionsOf = (items: readonly RunItem[]): ActionOp[] =>
  items.flatMap((item) => (item.kind === 'action' ? item.op : []))

/** Whether the call was turned down or cut off, so that nothing came of it. */
export const isDiscarded = ({ result }: Pick<ActionOp, 'result'>): boolean => outcomeOf(result) === 'never-run'

const ERROR_LINE_MAX = 90

export function firstErrorLine(text: string): string | undefined {
  const line = text
    .split('\n')
    .map((one) => one.trim())
    .find(Boolean)
  return line && line.length > ERROR_LINE_MAX ? `${cutHead(line, ERROR_LINE_MAX - 1)}…` : line
}
