import { useState } from 'react'
import { countOf } from '../../../shared/text.ts'
import { IconChevron } from '../../base/icons.tsx'
import { Button } from '../../controls/button.tsx'
import { Expand } from '../../controls/expand.tsx'
import { ScriptPath } from '../../controls/script-path.tsx'
import { DiffStat } from '../steps/diff-stat.tsx'
import styles from './edit-diff-peek.module.css'
import type { PendingEditGroup } from './pending-edits.ts'
import { TranscriptCodeEditor } from './transcript-code-editor.tsx'

export interface EditDiffPeekProps {
  /** One a script. */
  groups: readonly PendingEditGroup[]
  disabled: boolean
  onKeep: () => void
  /** Left out when the edits cannot be taken back any more. */
  onUndo?: () => void
}

const sum = (groups: readonly PendingEditGroup[], lines: 'added' | 'removed') =>
  groups.reduce((total, group) => total + group[lines], 0)

/** The scripts that the agent changed and the user has not kept yet, with a glance at each change. */
export function EditDiffPeek({ groups, disabled, onKeep, onUndo }: EditDiffPeekProps) {
  const [isOpen, setIsOpen] = useState(false)
  const [openKey, setOpenKey] = useState<string>()
  if (groups.length === 0) return null
  return (
    <div className={styles.peek}>
      <div className={styles.bar}>
        <button type="button" className={styles.head} aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
          <IconChevron size={14} className={styles.chevron} />
          {countOf(groups.length, 'File')}
          <DiffStat added={sum(groups, 'added')} removed={sum(groups, 'removed')} />
        </button>
        {onUndo && (
          <Button kind="ghost" size="small" disabled={disabled} onClick={onUndo}>
            Undo
          </Button>
        )}
        <Button size="small" disabled={disabled} onClick={onKeep}>
          Keep
        </Button>
      </div>
      <Expand open={isOpen}>
        <ul className={styles.files}>
          {groups.map((group) => (
            <File
              key={group.key}
              group={group}
              isOpen={group.key === openKey}
              onToggle={() => setOpenKey(group.key === openKey ? undefined : group.key)}
            />
          ))}
        </ul>
      </Expand>
    </div>
  )
}

interface FileProps {
  group: PendingEditGroup
  isOpen: boolean
  onToggle: () => void
}

const File = ({ group: { key, name, added, removed, items }, isOpen, onToggle }: FileProps) => (
  <li>
    <button type="button" className={styles.head} aria-expanded={isOpen} onClick={onToggle}>
      <IconChevron size={14} className={styles.chevron} />
      <ScriptPath path={key.includes('.') ? key : name} />
      {items.length > 1 && <span className={styles.count}>{items.length} edits</span>}
      <DiffStat added={added} removed={removed} />
    </button>
    <Expand open={isOpen}>
      <div className={styles.diffs}>
        {items.map(
          ({ id, peek }) => peek && <TranscriptCodeEditor key={id} value={peek} language="luau" highlightDiff />,
        )}
      </div>
    </Expand>
  </li>
)
