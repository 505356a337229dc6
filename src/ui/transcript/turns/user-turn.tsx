import { memo, useContext } from 'react'
import type { LogEntry } from '../../chat/log-entry.ts'
import { IconButton } from '../../shell/controls/button.tsx'
import { IconUndo } from '../../shell/icons.tsx'
import { CopyButton } from '../message/copy-button.tsx'
import { UserMessage } from '../message/user-message.tsx'
import { NearContext } from '../panel-context.ts'
import { TurnFrame } from './turn-frame.tsx'
import styles from './user-turn.module.css'

interface UserTurnProps {
  entry: LogEntry
  /** Its place in the log. */
  index: number
  undoDisabled: boolean
  onUndo: (index: number) => void
}

export const UserTurn = memo(function UserTurn({ entry, index, undoDisabled, onUndo }: UserTurnProps) {
  return (
    <TurnFrame className={styles.turn}>
      <UserMessage text={entry.text} attachments={entry.attachments} />
      <Actions entry={entry} index={index} undoDisabled={undoDisabled} onUndo={onUndo} />
    </TurnFrame>
  )
})

const Actions = ({ entry, index, undoDisabled, onUndo }: UserTurnProps) => (
  <div className={styles.actions}>
    {useContext(NearContext) && (
      <>
        <CopyButton text={entry.text} />
        <IconButton
          label="Undo this message and its changes"
          size="small"
          disabled={undoDisabled}
          onClick={() => onUndo(index)}
        >
          <IconUndo size={14} />
        </IconButton>
      </>
    )}
  </div>
)
