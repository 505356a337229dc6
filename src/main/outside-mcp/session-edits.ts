/*
 * Applies the script edits of one outside session and reverts them on request. Applying and
 * reverting both wait their turn in queueEdit, and both hand placeEditBlocked to the code that
 * writes, so the state of the session, Play and the place can be checked late. Applied edits
 * collect in history, which belongs to one call of createSessionEdits and so is not shared between
 * sessions. Undo works from the end of that list and reports its reverts to the verification
 * tracker as edits.
 */
import { z } from 'zod'
import { type Outcome, refuse } from '../../shared/outcome.ts'
import type { CoreState } from '../agent/core-state.ts'
import type { StudioLink } from '../studio/client.ts'
import { type AppliedScriptEdit, applyProposedEdit } from '../studio/script-edits.ts'
import { asHistoryEntry, rollbackAppliedEdit } from '../studio/script-undo.ts'
import { tool } from '../tools/tool.ts'
import type { ScriptEditing } from '../tools/tool-context.ts'
import { errorResult, textResult } from '../tools/tool-result.ts'
import { EXTERNAL_UNDO_TOOL } from './offer.ts'
import type { VerificationScope, VerificationTrailer } from './verification-trailer.ts'

/**
 * Limits both the history and the count that the undo tool accepts. With the 201st edit the oldest
 * entry falls out and can no longer be undone.
 */
const UNDO_HISTORY_MAX = 200

const NOTHING_TO_UNDO = 'No edit_script changes from this session to undo.'
const PLAY_OWNED = 'Play mode is owned by another session. Stop it there, then retry.'
const PLACE_CHANGED =
  'The active Studio place changed or could not be confirmed. Switch back to the original place before applying or undoing this edit.'

export interface SessionEditsOptions {
  studio: StudioLink
  queueEdit: CoreState['queueEdit']
  verification: VerificationTrailer
  activePlace(): Promise<string | undefined>
  /**
   * Returns the reason for a refusal, or undefined when the session may go on.
   */
  sessionBlocked(): string | undefined
  playModeConflict(): boolean
  onUndone(): void
}

/** The script edits of one session: applied in turn with those of the chats, and kept so that they can be undone. */
export function createSessionEdits(options: SessionEditsOptions) {
  const { studio, queueEdit, verification, activePlace, sessionBlocked, playModeConflict } = options
  /** The newest is the last. */
  let history: AppliedScriptEdit[] = []

  const editBlocked = () => sessionBlocked() ?? (playModeConflict() ? PLAY_OWNED : undefined)

  // Returns the reason why nothing may be written, or undefined. The first check is repeated after
  // the await, because the session can close or Play can change hands while Studio is asked for
  // the place. An edit without a known place is refused too.
  async function placeEditBlocked(expected: string | undefined): Promise<string | undefined> {
    const blocked = editBlocked()
    if (blocked) return blocked
    const placeId = await activePlace()
    return editBlocked() ?? (expected && expected === placeId ? undefined : PLACE_CHANGED)
  }

  const edits: ScriptEditing = {
    resolveEditPlace: activePlace,
    applyProposal: (proposal) =>
      queueEdit(() => applyProposedEdit(studio, proposal, () => placeEditBlocked(proposal.placeId))),
    onApplied(applied) {
      history = [...history, asHistoryEntry(history, applied)].slice(-UNDO_HISTORY_MAX)
    },
  }

  /** Undefined when no edit is left, as after another undo that was first in the queue. */
  async function revertNewest(): Promise<Outcome<{ file: string }> | undefined> {
    // The entry leaves history only after a successful rollback, so a refused undo can be tried
    // again, for example after switching back to the right place.
    const edit = history.at(-1)
    if (!edit) return undefined
    const commitBlocked = () => placeEditBlocked(edit.placeId)
    const blocked = await commitBlocked()
    if (blocked) return refuse(blocked)
    const undone = await rollbackAppliedEdit(studio, edit, commitBlocked)
    if (!undone.ok) return refuse(`could not revert ${edit.targetFile}: ${undone.error}`)
    // Removed by identity, not by position, so an entry added during the rollback stays.
    history = history.filter((other) => other !== edit)
    options.onUndone()
    return { ok: true, file: edit.targetFile }
  }

  async function undo(count: number) {
    const files: string[] = []
    let scope: VerificationScope | undefined
    let stop: string | undefined
    while (files.length < count && !stop) {
      // Each revert takes its own turn in the queue, so edits of the chats can come between two
      // reverts of one call.
      const step = await queueEdit(async () => {
        scope ??= await verification.lookUpScope()
        return revertNewest()
      })
      if (!step) break
      if (step.ok) {
        files.push(step.file)
        // If the place changed during the revert, its scope no longer fits: nothing is recorded,
        // and the next round looks the scope up again.
        if ((await verification.lookUpScope()) !== scope) scope = undefined
        // A revert changes the script as much as an edit does, and owes the same check.
        scope?.tracker.onToolDone('edit_script', { target_file: step.file }, textResult('Script reverted.'))
      } else stop = step.error
    }
    if (files.length === 0 && !stop) return errorResult(NOTHING_TO_UNDO)

    const list = files.join(', ')
    const note = studio.takePlayStoppedNote()
    // Reverts made before a stop are not taken back, so the error names them first: "Reverted 1
    // (file), then stopped: reason".
    const result = stop
      ? errorResult((files.length > 0 ? `Reverted ${files.length} (${list}), then stopped: ${stop}` : stop) + note)
      : textResult(`Reverted ${files.length} edit${files.length === 1 ? '' : 's'}: ${list}.${note}`)
    return verification.finish(result, { name: EXTERNAL_UNDO_TOOL, input: {}, scope })
  }

  const undoTool = tool({
    description:
      'Revert the last N edit_script changes made in THIS session, newest first (a created script is deleted). Only script edits are tracked: instance edits and execute_luau are not undoable here.',
    input: { count: z.int().min(1).max(UNDO_HISTORY_MAX).optional().describe('How many edits to revert. Default 1.') },
    run({ count = 1 }) {
      const blocked = sessionBlocked()
      return blocked ? errorResult(blocked) : undo(count)
    },
  })

  return { edits, undoTool }
}
