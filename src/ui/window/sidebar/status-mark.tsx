/*
 * Draws a chat's status as a mark with its meaning as tooltip and spoken name, and a question mark
 * when input is needed.
 */
import { type ChatStatus, statusDotTitle } from './chat-status.ts'
import styles from './status-mark.module.css'

interface StatusMarkProps {
  id: string
  status: ChatStatus
}

export const StatusMark = ({ id, status }: StatusMarkProps) => {
  const title = statusDotTitle(status)
  return (
    <span id={id} role="img" aria-label={title} title={title} className={styles.mark} data-status={status}>
      {status === 'needs-input' && '?'}
    </span>
  )
}
