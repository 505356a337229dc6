import { countOf } from '../../../shared/text.ts'
import { IconArrowUp, IconClose, IconEdit } from '../../base/icons.tsx'
import { useFields } from '../../base/store.ts'
import { IconButton } from '../../controls/button.tsx'
import type { ChatController } from '../panel/controller.ts'
import { isHeld, type QueuedMessage } from '../panel/message-queue.ts'
import styles from './queued-messages.module.css'

function labelOf({ text, attachments }: QueuedMessage): string {
  const images = attachments.length
  if (!text) return 'Image'
  return images === 0 ? text : `${text} (+${countOf(images, 'image')})`
}

function noteOf({ delivered, lostImages }: QueuedMessage, waitsForUser: boolean): string | undefined {
  if (lostImages) return `Not sent · ${countOf(lostImages, 'image')} lost, edit to attach again`
  if (delivered) return 'Next step'
  return waitsForUser ? 'Not sent' : undefined
}

interface QueuedMessagesProps {
  panel: ChatController
  /** A message came back to be changed. */
  onEdit: () => void
}

/** What the user wrote while the agent was busy. */
export function QueuedMessages({ panel, onEdit }: QueuedMessagesProps) {
  const { queued, ...openPlace } = useFields(panel, 'queued', 'placeKey', 'formerPlaceKeys')
  if (queued.length === 0) return null
  const edit = (id: string) => {
    panel.editQueued(id)
    onEdit()
  }
  return (
    <ul className={styles.queue} aria-label="Queued messages">
      {queued.map((message) => {
        const { id, text, attachments, delivered } = message
        const note = noteOf(message, isHeld(message, openPlace))
        return (
          <li key={id} className={styles.message}>
            <span className={styles.text}>{labelOf(message)}</span>
            {note && <span className={styles.note}>{note}</span>}
            {!delivered && (
              <IconButton
                size="small"
                label="Edit"
                spokenLabel="Edit queued message"
                tooltipSide="top"
                onClick={() => edit(id)}
              >
                <IconEdit size={14} />
              </IconButton>
            )}
            <IconButton
              size="small"
              label={delivered ? 'Stop and send now' : 'Send now'}
              spokenLabel="Send queued message now"
              tooltipSide="top"
              disabled={!text && attachments.length === 0}
              onClick={() => panel.sendQueuedNow(id)}
            >
              <IconArrowUp size={14} />
            </IconButton>
            {!delivered && (
              <IconButton
                size="small"
                label="Remove from queue"
                tooltipSide="top"
                onClick={() => panel.removeQueued(id)}
              >
                <IconClose size={14} />
              </IconButton>
            )}
          </li>
        )
      })}
    </ul>
  )
}
