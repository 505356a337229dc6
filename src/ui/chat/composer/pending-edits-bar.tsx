import { useMemo } from 'react'
import { readAutoKeep, usePref } from '../../base/prefs.ts'
import { useFields, useStore } from '../../base/store.ts'
import { groupEditPeeks } from '../../transcript/edits/pending-edits.ts'
import { EditDiffPeek } from '../lazy-transcript.ts'
import type { ChatController } from '../panel/controller.ts'

/** The agent's script edits, which the user can keep or undo once the run has ended. */
export function PendingEditsBar({ panel }: { panel: ChatController }) {
  const { busy, review, mutating } = useFields(panel, 'busy', 'review', 'mutating')
  const edits = useStore(panel, panel.pendingEdits)
  const firstUndoable = useStore(panel, panel.firstUndoableIndex)
  const canUndo = edits.every(({ userIdx }) => userIdx >= firstUndoable)
  const groups = useMemo(() => groupEditPeeks(edits), [edits])
  const isOff = usePref('autoKeepEdits', readAutoKeep) || busy || review !== undefined
  return (
    <EditDiffPeek
      groups={isOff ? [] : groups}
      disabled={mutating}
      onKeep={panel.keepEdits}
      onUndo={canUndo ? panel.askToUndoEdits : undefined}
    />
  )
}
