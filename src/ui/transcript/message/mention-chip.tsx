import styles from './mention-chip.module.css'
import type { MessageMention } from './mentions.ts'
import { ScriptIcon } from './script-icon.tsx'

export const MentionChip = ({ mention }: { mention: MessageMention }) => (
  <span className={styles.chip}>
    {mention.kind === 'script' ? (
      <ScriptIcon scriptClass={mention.scriptClass} size={14} />
    ) : (
      <span aria-hidden>{mention.kind === 'asset' ? '#' : '◇'}</span>
    )}
    {mention.label}
  </span>
)
