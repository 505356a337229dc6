import { callText, type LeftByUndo } from '../../../shared/chats.ts'
import { hasSideEffects } from '../../../shared/tool-names.ts'
import { type CallOutcome, outcomeOf } from '../call-outcome.ts'
import type { LogEntry } from '../log-entry.ts'
import { type ChangeKind, changeKindOf } from '../steps/tools.ts'
import { toolOf } from '../tool-call.ts'
import { resultsIn } from '../tool-results.ts'

/** What some rows of a chat did to the place. */
export interface PlaceChanges {
  /** The runs that changed a script. */
  editedRunIds: string[]
  /** What an undo leaves as it is. "script" stands here for an edit whose outcome is unknown. */
  lasting: ChangeKind[]
}

/** The calls that an undo cannot take back, in the words in which the agent learns of them. */
interface LastingCalls {
  lastingCalls: Required<LeftByUndo>
}

/** Failed Luau has run up to its error, and may have changed something before. */
const mayHaveActed = (tool: string, outcome: CallOutcome): boolean =>
  outcome === 'done' || outcome === 'unknown' || (outcome === 'failed' && tool === 'execute_luau')

/** Whether these calls have changed anything, or may have. Such a turn is not simply tried again from its start. */
export function mayHaveChanged(rows: readonly LogEntry[]): boolean {
  const resultAt = resultsIn(rows)
  return rows.some(
    (row, i) =>
      row.kind === 'tool-call' && hasSideEffects(toolOf(row)) && mayHaveActed(toolOf(row), outcomeOf(resultAt(i))),
  )
}

export function placeChangesIn(rows: readonly LogEntry[]): PlaceChanges & LastingCalls {
  const resultAt = resultsIn(rows)
  const editedRunIds = new Set<string>()
  const lasting = new Set<ChangeKind>()
  const lastingCalls: Required<LeftByUndo> = { left: [], unknown: [] }
  let runId: string | undefined
  for (const [i, row] of rows.entries()) {
    runId = row.runId ?? runId
    const kind = row.kind === 'tool-call' && changeKindOf(toolOf(row))
    if (!kind) continue
    const result = resultAt(i)
    const outcome = outcomeOf(result)
    if (kind === 'script' && outcome === 'done') {
      if (runId) editedRunIds.add(runId)
    } else if (mayHaveActed(toolOf(row), outcome)) {
      lasting.add(kind)
      // The undo takes back such an edit too, if Studio has made it in the end.
      if (outcome === 'unknown') lastingCalls.unknown.push(callText(toolOf(row), row.toolInput))
      else lastingCalls.left.push(callText(toolOf(row), row.toolInput, result?.text))
    }
  }
  return { editedRunIds: [...editedRunIds], lasting: [...lasting], lastingCalls }
}

const WARNINGS: Record<ChangeKind, string> = {
  script: 'A script edit that was cut off may stay.',
  luau: "Luau commands that ran in that stretch can't be reverted.",
  instance: "Instances that were created, changed, moved or deleted in that stretch can't be reverted.",
  asset: "Assets that were added or changed in that stretch can't be reverted.",
  cloud: "Changes to the live game can't be reverted.",
}

/** One sentence for each kind of change that an undo leaves. */
export const undoWarnings = (lasting: readonly ChangeKind[]): string[] =>
  (Object.keys(WARNINGS) as ChangeKind[]).filter((kind) => lasting.includes(kind)).map((kind) => WARNINGS[kind])
