import { type Outcome, refuse } from '../../../shared/outcome.ts'
import { type AppliedScriptEdit, rollbackAppliedEdit } from '../../studio/script-edits.ts'
import { checkPlaceUnchanged, linkToWindow } from '../../studio/studio-windows.ts'
import type { CoreState } from '../core-state.ts'

const APPLIED_HISTORY_MAX = 100

interface HistoryEntry {
  runId: string
  applied: AppliedScriptEdit
}

/** The script edits that Orvane applied, so that the user can take them back; kept until the application quits. */
export function createEditHistory({ state }: { state: CoreState }) {
  /** The newest is the last. */
  let entries: HistoryEntry[] = []
  /** By run: whether none of its edits has been dropped for newer ones. */
  const isComplete = new Map<string, boolean>()

  async function undo(entry: HistoryEntry): Promise<Outcome> {
    const { applied } = entry
    const place = await checkPlaceUnchanged(state, applied.placeId)
    if (!place.ok) return place
    if (!state.studio) return refuse('not connected')
    const undone = await rollbackAppliedEdit(linkToWindow(state.studio, applied.placeId), applied)
    if (undone.ok) entries = entries.filter((other) => other !== entry)
    return undone
  }

  return {
    add(runId: string, applied: AppliedScriptEdit) {
      if (!isComplete.has(runId)) isComplete.set(runId, true)
      entries = [...entries, { runId, applied }]
      for (const dropped of entries.splice(0, entries.length - APPLIED_HISTORY_MAX))
        isComplete.set(dropped.runId, false)
    },

    undoableRuns: (): string[] => [...isComplete].flatMap(([runId, complete]) => (complete ? runId : [])),

    isEmpty: (): boolean => entries.length === 0,

    rollbackLastEdit: (): Promise<Outcome> =>
      state.queueEdit(async () => {
        if (!state.studio) return refuse('not connected')
        const last = entries.at(-1)
        return last ? undo(last) : refuse('no applied edit to roll back')
      }),

    /** Takes back everything that these runs changed, the newest first, and stops where one cannot be undone. */
    rollbackToRuns: (runIds: string[]): Promise<{ ok: boolean; rolledBack: number; error?: string }> =>
      state.queueEdit(async () => {
        if (!state.studio) return { ok: false, error: 'not connected', rolledBack: 0 }
        let rolledBack = 0
        for (const entry of entries.filter(({ runId }) => runIds.includes(runId)).reverse()) {
          const undone = await undo(entry)
          if (!undone.ok) {
            return { ok: false, error: `stopped after ${rolledBack} edit(s): ${undone.error}`, rolledBack }
          }
          rolledBack += 1
        }
        return { ok: true, rolledBack }
      }),
  }
}

export type EditHistory = ReturnType<typeof createEditHistory>
