/*
 * Draws the buttons and the time under a turn, but only while NearContext says that the turn is
 * near the screen. The outer div is there in both cases; the clock is read in the inner component,
 * so a turn far away does not call it.
 */
import { useContext } from 'react'
import { useSharedNow } from '../../base/clock.ts'
import { openFeedback } from '../../base/feedback-event.ts'
import { IconThumbDown, IconThumbUp } from '../../base/icons.tsx'
import { ModelLogo } from '../../base/model-logo.tsx'
import { formatRelativeTime } from '../../base/relative-time.ts'
import { IconButton } from '../../controls/button.tsx'
import { CopyButton } from '../message/copy-button.tsx'
import { NearContext } from '../panel-context.ts'
import styles from './turn-footer.module.css'

interface TurnFooterProps {
  copyText: string
  /**
   * In milliseconds since the epoch. A number that is no valid date makes toISOString throw while
   * drawing.
   */
  createdAt: number
  /** The model that answered. */
  modelId?: string
  chatId?: string
}

/** What can be done with a finished turn, and when it was. */
export const TurnFooter = (props: TurnFooterProps) => (
  <div className={styles.footer}>{useContext(NearContext) && <Content {...props} />}</div>
)

function Content({ copyText, createdAt, modelId, chatId }: TurnFooterProps) {
  const now = useSharedNow()
  // Called while drawing, it returns the click handler, so feedback opens only on a press.
  const rate = (rating: 'up' | 'down') => () => openFeedback({ rating, chatId, modelId })
  return (
    <>
      {modelId && <ModelLogo modelId={modelId} size={14} className={styles.model} />}
      <CopyButton text={copyText} />
      <IconButton label="Good response" size="small" onClick={rate('up')}>
        <IconThumbUp size={14} />
      </IconButton>
      <IconButton label="Not good" size="small" onClick={rate('down')}>
        <IconThumbDown size={14} />
      </IconButton>
      <time dateTime={new Date(createdAt).toISOString()}>{formatRelativeTime(createdAt, now)}</time>
    </>
  )
}
