import { outcomeOf } from '../call-outcome.ts'
import type { LogEntry } from '../log-entry.ts'
import { str, toolOf } from '../tool-call.ts'
import { resultsIn } from '../tool-results.ts'
import { countDiffSigns, editDiffPeek } from './diff-text.ts'
import { editDiffOf } from './edit-preview.ts'

/** A script edit that the agent applied and the user has not kept yet. */
export interface PendingEdit {
  id: string
  /** The first lines of its diff. */
  peek: string
  file?: string
  added: number
  removed: number
  createdAt: number
  /** Where in the log the message stands that began its turn. */
  userIdx: number
}

/** The edits of one script. */
export interface PendingEditGroup {
  key: string
  name: string
  added: number
  removed: number
  items: PendingEdit[]
}

interface DiffSummary {
  peek: string
  counted: { added: number; removed: number }
}

const diffSummaryCache = new WeakMap<LogEntry, DiffSummary>()

function diffSummaryOf(call: LogEntry, result: LogEntry): DiffSummary {
  const known = diffSummaryCache.get(call)
  if (known) return known
  const diff = editDiffOf(call, result)
  const summary = { peek: editDiffPeek(diff), counted: countDiffSigns(diff) }
  diffSummaryCache.set(call, summary)
  return summary
}

export function collectPendingEditPeeks(rows: readonly LogEntry[], keptAt: number): PendingEdit[] {
  const resultAt = resultsIn(rows)
  let userIdx = -1
  return rows.flatMap((call, i): PendingEdit | [] => {
    // What was said to a run at work belongs to that run's turn.
    if (call.kind === 'user' && !call.midRun) userIdx = i
    if (userIdx < 0 || call.kind !== 'tool-call' || toolOf(call) !== 'edit_script') return []
    const result = resultAt(i)
    if (!result || outcomeOf(result) !== 'done' || result.createdAt <= keptAt) return []
    const { peek, counted } = diffSummaryOf(call, result)
    if (!peek && !result.diffStat) return []
    const { added, removed } = result.diffStat ?? counted
    return {
      id: call.toolUseId ?? call.id,
      peek,
      file: result.diffStat?.targetFile ?? str(call, 'target_file'),
      added,
      removed,
      createdAt: result.createdAt,
      userIdx,
    }
  })
}

const scriptName = (file = ''): string => file.split(/[./]/).findLast(Boolean) ?? 'Script'

export function groupEditPeeks(edits: readonly PendingEdit[]): PendingEditGroup[] {
  const groups = new Map<string, PendingEditGroup>()
  for (const edit of edits) {
    const key = edit.file ?? edit.id
    const { added, removed, items } = groups.get(key) ?? { added: 0, removed: 0, items: [] }
    groups.set(key, {
      key,
      name: scriptName(edit.file),
      added: added + edit.added,
      removed: removed + edit.removed,
      items: [...items, edit],
    })
  }
  return [...groups.values()]
}
