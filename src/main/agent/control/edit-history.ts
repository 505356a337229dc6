import { type Outcome, refuse } from '../../../shared/outcome.ts'
import { undoStopped } from '../../../shared/run-failures.ts'
import { NOTHING_UNDONE } from '../../../shared/undo.ts'
import type { TopicChanges } from '../../memory/topic-changes.ts'
import type { StudioLink } from '../../studio/client.ts'
import type { AppliedScriptEdit } from '../../studio/script-edits.ts'
import { asHistoryEntry, findRollbackObstacle, rollbackAppliedEdit } from '../../studio/script-undo.ts'
import { checkPlaceUnchanged, linkToWindow } from '../../studio/studio-windows.ts'
import type { CoreState } from '../core-state.ts'

const APPLIED_HISTORY_MAX = 100

interface HistoryEntry {
  runId: string
  applied: AppliedScriptEdit
  onUndone(): void
}

export interface EditHistoryOptions {
  state: CoreState
  topicChanges: Pick<TopicChanges, 'revertRuns'>
  /** Called after each edit that was taken back. */
  onUndone(): void
}

/**
 * The script edits that Orvane applied, so that the user can take them back; kept until the application quits. What the
 * agent has noted of a run in its memory goes back together with the run.
 */
export function createEditHistory({ state, topicChanges, onUndone }: EditHistoryOptions) {
  /** The newest is the last. */
  let entries: HistoryEntry[] = []
  /** For each run, whether all of its edits are still kept: the oldest make room for newer ones. */
  const completeByRun = new Map<string, boolean>()

  const newestOf = (runIds: string[]) => entries.filter(({ runId }) => runIds.includes(runId)).reverse()

  async function linkTo({ placeId }: AppliedScriptEdit): Promise<Outcome<{ studio: StudioLink }>> {
    const place = await checkPlaceUnchanged(state, placeId)
    if (!place.ok) return place
    return state.studio ? { ok: true, studio: linkToWindow(state.studio, placeId) } : refuse('not connected')
  }

  async function undo(entry: HistoryEntry): Promise<Outcome> {
    const link = await linkTo(entry.applied)
    if (!link.ok) return link
    const undone = await rollbackAppliedEdit(link.studio, entry.applied)
    if (!undone.ok) return undone
    entries = entries.filter((other) => other !== entry)
    entry.onUndone()
    onUndone()
    return undone
  }

  /** What stands in the way of taking back these edits, newest first. */
  async function findObstacles(edits: AppliedScriptEdit[]): Promise<string[]> {
    const obstacles = new Set<string>()
    const scripts = new Map<string, AppliedScriptEdit[]>()
    for (const edit of edits) {
      const script = `${edit.placeId} ${edit.targetFile}`
      scripts.set(script, [...(scripts.get(script) ?? []), edit])
    }
    for (const [newest, ...others] of scripts.values()) {
      if (!newest) continue
      const link = await linkTo(newest)
      const deleted = edits.flatMap(({ kind, placeId, targetFile }) =>
        kind === 'create' && placeId === newest.placeId ? targetFile : [],
      )
      const obstacle = link.ok ? await findRollbackObstacle(link.studio, [newest, ...others], deleted) : link.error
      if (obstacle) obstacles.add(obstacle)
    }
    return [...obstacles]
  }

  /** Without this, the agent's next edit, in whichever chat, would tell of the game that the user's undo has stopped. */
  const queueUndo = <Result>(undoing: () => Promise<Result>): Promise<Result> =>
    state.queueEdit(() => undoing().finally(() => state.studio?.takePlayStoppedNote()))

  return {
    add(runId: string, applied: AppliedScriptEdit, onUndone = () => {}) {
      if (!completeByRun.has(runId)) completeByRun.set(runId, true)
      const known = entries.map((entry) => entry.applied)
      entries = [...entries, { runId, applied: asHistoryEntry(known, applied), onUndone }]
      for (const dropped of entries.splice(0, entries.length - APPLIED_HISTORY_MAX))
        completeByRun.set(dropped.runId, false)
    },

    undoableRuns: (): string[] => [...completeByRun].flatMap(([runId, complete]) => (complete ? runId : [])),

    isEmpty: (): boolean => entries.length === 0,

    rollbackLastEdit: (): Promise<Outcome> =>
      queueUndo(async () => {
        if (!state.studio) return refuse('not connected')
        const last = entries.at(-1)
        return last ? undo(last) : refuse('no applied edit to roll back')
      }),

    /** Whether everything that these runs changed fits the scripts as they are now; writes nothing. */
    checkRollback: (runIds: string[]): Promise<Outcome> =>
      queueUndo(async () => {
        if (!state.studio) return refuse('not connected')
        const obstacles = await findObstacles(newestOf(runIds).map(({ applied }) => applied))
        return obstacles.length > 0 ? refuse(NOTHING_UNDONE + obstacles.join('; ')) : { ok: true }
      }),

    /** Takes back everything that these runs changed, the newest first, and stops where one cannot be undone. */
    rollbackToRuns: (runIds: string[]): Promise<{ ok: boolean; rolledBack: number; error?: string }> =>
      queueUndo(async () => {
        if (!state.studio) return { ok: false, error: 'not connected', rolledBack: 0 }
        let rolledBack = 0
        for (const entry of newestOf(runIds)) {
          const undone = await undo(entry)
          if (!undone.ok) {
            return { ok: false, error: undoStopped(rolledBack, undone.error), rolledBack }
          }
          rolledBack += 1
        }
        await topicChanges.revertRuns(runIds)
        return { ok: true, rolledBack }
      }),
  }
}

export type EditHistory = ReturnType<typeof createEditHistory>
