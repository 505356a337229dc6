import styles from './mention-chip.module.css'
import type { MessageMention } from './mentions.ts'
import { RobloxClassIcon } from './roblox-class-icon.tsx'

export const MentionChip = ({ mention }: { mention: MessageMention }) => (
  <span className={styles.chip} dir="ltr">
    {mention.kind === 'script' ? (
      <RobloxClassIcon scriptClass={mention.scriptClass} size={14} />
    ) : (
      <span aria-hidden>{mention.kind === 'asset' ? '#' : '◇'}</span>
    )}
    {mention.label}
  </span>
)
