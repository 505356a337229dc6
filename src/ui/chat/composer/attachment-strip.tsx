import { IconClose, IconPlan } from '../../base/icons.tsx'
import { useFields } from '../../base/store.ts'
import type { ChatController } from '../panel/controller.ts'
import styles from './attachment-strip.module.css'

/** The images that go with the message. */
export function ComposerAttachmentStrip({ panel }: { panel: ChatController }) {
  const { attachments } = useFields(panel, 'attachments')
  if (attachments.length === 0) return null
  return (
    <ul className={styles.strip} aria-label="Attachments">
      {attachments.map(({ localId, name, previewUrl }) => (
        <li key={localId} className={styles.image}>
          <img src={previewUrl} alt={name} />
          <RemoveButton name={name} onClick={() => panel.removeAttachment(localId)} />
        </li>
      ))}
    </ul>
  )
}

/** The plans to which the message refers. */
export function PlanMentionStrip({ panel }: { panel: ChatController }) {
  const { planMentions } = useFields(panel, 'planMentions')
  if (planMentions.length === 0) return null
  return (
    <ul className={styles.strip} aria-label="Referenced plans">
      {planMentions.map(({ id, title }) => (
        <li key={id} className={styles.plan}>
          <IconPlan size={14} />
          <span>{title}</span>
          <RemoveButton name={title} onClick={() => panel.removePlanMention(id)} />
        </li>
      ))}
    </ul>
  )
}

const RemoveButton = ({ name, onClick }: { name: string; onClick: () => void }) => (
  <button type="button" className={styles.remove} aria-label={`Remove ${name}`} onClick={onClick}>
    <IconClose size={12} />
  </button>
)
