import type { LogEntry } from '../log-entry.ts'
import styles from './media-card.module.css'
import { UiMotionCard } from './motion-card.tsx'
import { UiScreenshotCard } from './screenshot-card.tsx'

export const MediaCard = ({ entry }: { entry: LogEntry }) =>
  entry.kind === 'ui-motion' ? <UiMotionCard entry={entry} /> : <UiScreenshotCard entry={entry} />

/** The pictures and clips of a turn, under its reply. */
export const MediaStrip = ({ rows }: { rows: LogEntry[] }) =>
  rows.length > 0 && (
    <div className={styles.strip}>
      {rows.map((row) => (
        <MediaCard key={row.id} entry={row} />
      ))}
    </div>
  )
