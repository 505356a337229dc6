/*
 * Draws a message of the user, with buttons to copy it and to undo it while it is near the screen.
 * The state of undoing comes through UndoContext, not through props, so a change of it redraws the
 * buttons without redrawing the memoized message.
 */
import { createContext, memo, useContext } from 'react'
import { extractPlanMentions } from '../../../shared/plan-mentions.ts'
import { IconUndo } from '../../base/icons.tsx'
import { IconButton } from '../../controls/button.tsx'
import type { LogEntry } from '../log-entry.ts'
import { CopyButton } from '../message/copy-button.tsx'
import { UserMessage } from '../message/user-message.tsx'
import { NearContext } from '../panel-context.ts'
import styles from './user-turn.module.css'

/** Taking a message back, with everything that came of it. */
export const UndoContext = createContext<{
  disabled: boolean
  firstUndoableIndex: number
  onUndo: (index: number) => void
}>({
  disabled: true,
  firstUndoableIndex: 0,
  // Without a provider the button is disabled and does nothing.
  onUndo: () => {},
})

interface UserTurnProps {
  entry: LogEntry
  /** The message's index in the log. */
  index: number
}

export const UserTurn = memo(function UserTurn({ entry, index }: UserTurnProps) {
  const isNear = useContext(NearContext)
  return (
    <article className={styles.turn} aria-label="You">
      <UserMessage text={entry.text} attachments={entry.attachments} />
      <div className={styles.actions}>
        {isNear && (
          <>
            <CopyButton text={extractPlanMentions(entry.text).clean} />
            <UndoButton index={index} />
          </>
        )}
      </div>
    </article>
  )
})

function UndoButton({ index }: { index: number }) {
  const { disabled, firstUndoableIndex, onUndo } = useContext(UndoContext)
  // Messages that are too old get no button, while a disabled one stays visible. With a first
  // index of 4, the message at 3 has none and the one at 4 does.
  if (index < firstUndoableIndex) return null
  return (
    <IconButton
      label="Undo this message and its changes"
      size="small"
      disabled={disabled}
      onClick={() => onUndo(index)}
    >
      <IconUndo size={14} />
    </IconButton>
  )
}
