import { type MouseEvent, useMemo, useRef, useState } from 'react'
import { IMAGE_ONLY } from '../../../shared/chats.ts'
import { extractPlanMentions } from '../../../shared/plan-mentions.ts'
import { IconChevronDown, IconPlan } from '../../base/icons.tsx'
import { Skeleton } from '../../controls/skeleton.tsx'
import type { MessageImage } from '../log-entry.ts'
import { useStoredImages } from '../media/stored-images.ts'
import { MessageBody } from './message-body.tsx'
import { useOverflow } from './use-overflow.ts'
import styles from './user-message.module.css'

interface UserMessageProps {
  text: string
  attachments?: MessageImage[]
}

export function UserMessage({ text, attachments = [] }: UserMessageProps) {
  const { clean, mentions } = useMemo(() => extractPlanMentions(text), [text])
  const box = useRef<HTMLDivElement>(null)
  const [expanded, setExpanded] = useState(false)
  const overflows = useOverflow(box, !expanded)
  const toggle = () => setExpanded(!expanded)

  const clickAnywhere = ({ target }: MouseEvent) => {
    const isOwnControl = target instanceof Element && target.closest('button, a, img, [data-plan]')
    // A user who selects words with the mouse wants to copy them.
    if (!isOwnControl && getSelection()?.isCollapsed !== false) toggle()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button below does the same for the keyboard.
    // biome-ignore lint/a11y/useKeyWithClickEvents: the button below does the same for the keyboard.
    <div
      className={styles.message}
      data-overflows={overflows}
      title={overflows ? (expanded ? 'Collapse' : 'Expand') : undefined}
      onClick={overflows ? clickAnywhere : undefined}
    >
      {attachments.length > 0 && <Thumbnails images={attachments} />}
      {mentions.length > 0 && (
        <ul className={styles.plans}>
          {mentions.map(({ id, title }) => (
            <li key={id} data-plan>
              <IconPlan size={14} />
              {title}
            </li>
          ))}
        </ul>
      )}
      {/* Images alone go under words that say nothing to their sender. */}
      {clean && clean !== IMAGE_ONLY && (
        <div ref={box} className={styles.text} data-expanded={expanded}>
          <MessageBody text={clean} />
        </div>
      )}
      {overflows && (
        <button type="button" className={styles.toggle} aria-expanded={expanded} onClick={toggle}>
          {expanded ? 'Collapse' : 'Show full prompt'}
          <IconChevronDown size={14} />
        </button>
      )}
    </div>
  )
}

function Thumbnails({ images }: { images: MessageImage[] }) {
  const stored = useStoredImages(images.filter(({ previewUrl }) => !previewUrl).map(({ id }) => id))
  return (
    <div className={styles.images}>
      {images.map(({ id, previewUrl }) => {
        const url = previewUrl ?? stored.get(id)
        return url ? <img key={id} src={url} alt="Attached" /> : <Skeleton key={id} label="Loading image" />
      })}
    </div>
  )
}
