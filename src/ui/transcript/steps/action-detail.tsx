/*
 * Fills the opened part of a tool call's row. The special cases return first: memory notes, an
 * edit without a diff, and a playtest that ran. Any other call shows its code or its input,
 * followed by its output.
 */
import { useContext } from 'react'
import { Button } from '../../controls/button.tsx'
import { TranscriptCodeEditor } from '../edits/transcript-code-editor.tsx'
import { CappedBox } from '../message/capped-box.tsx'
import { TranscriptActionsContext } from '../panel-context.ts'
import { str, toolInput } from '../tool-call.ts'
import styles from './action-detail.module.css'
import type { ActionOp } from './action-op.ts'
import { playtestOutput, playtestRan } from './play-session.ts'

/** What lies behind a call's row: what it was given, and what it answered. */
export function ActionDetail({ op }: { op: ActionOp }) {
  if (op.category === 'memory') return <MemoryDetail op={op} />
  if (op.expandable === 'edit') return <p className={styles.empty}>No diff recorded for this edit.</p>
  const { result } = op
  // A playtest without a result, or one that did not run, falls through to the general view.
  if (result && playtestRan(op)) {
    return (
      <CappedBox className={styles.output}>
        <pre>{playtestOutput(result.text) || 'No output'}</pre>
      </CappedBox>
    )
  }
  const runsPython = op.tool === 'blender_run_python'
  // Code takes the place of the whole input. Without it the input is shown as JSON, unless that is
  // just an empty object.
  const code = str(op.call, 'code')
  const input = JSON.stringify(toolInput(op.call), null, 2)
  return (
    <div className={styles.panel}>
      {code ? (
        <TranscriptCodeEditor value={code} language={runsPython ? 'plaintext' : 'luau'} />
      ) : (
        input !== '{}' && <TranscriptCodeEditor value={input} language="json" />
      )}
      {result?.text && <TranscriptCodeEditor value={result.text} label={result.toolError ? 'Error' : 'Output'} />}
    </div>
  )
}

function MemoryDetail({ op }: { op: ActionOp }) {
  const { onOpenMemory } = useContext(TranscriptActionsContext)
  // Notes that are present but empty stay empty, because `??` passes over missing ones only. An
  // empty result text does become "(empty)".
  return (
    <div className={styles.panel}>
      <TranscriptCodeEditor value={str(op.call, 'notes') ?? (op.result?.text || '(empty)')} />
      {onOpenMemory && (
        <Button size="small" className={styles.button} onClick={onOpenMemory}>
          Open in Memory
        </Button>
      )}
    </div>
  )
}
