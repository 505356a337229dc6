/*
 * Shows the release notes as a page and marks them as seen once they have loaded. The order
 * matters: the old seen time is copied into cutOff during rendering, and only the effect
 * afterwards stores the new one. ReleaseNotes then compares each entry with cutOff rather than
 * with the live value, so the badges do not vanish as soon as the page opens. Escape or the close
 * button leaves the page.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { ChangelogEntry, ChangelogSnapshot } from '../../shared/stack.ts'
import { IconClose, IconScrollText } from '../base/icons.tsx'
import { Badge } from '../controls/badge.tsx'
import { IconButton } from '../controls/button.tsx'
import { EmptyState } from '../controls/empty-state.tsx'
import { Note } from '../controls/note.tsx'
import { isInPopup } from '../controls/popups.ts'
import { formatEntryDate, isUnread, markSeen, parseBody, useWhatsNew } from './whats-new.ts'
import styles from './whats-new-tab.module.css'

/** The title of an entry that has none. */
const NO_TITLE = '---'

export function WhatsNewTab({ onClose }: { onClose: () => void }) {
  const { changelog, seenAt } = useWhatsNew()
  // Taken before everything is marked as seen, so that the marks stay while the page is open.
  const [cutOff, setCutOff] = useState<number | null>()
  // Here undefined means not taken yet, while null is a valid value for nothing seen so far.
  // Testing for undefined makes this run once, also when seenAt is null, and so keeps it from
  // setting state on every render.
  if (changelog && cutOff === undefined) setCutOff(seenAt)
  useEffect(() => changelog && markSeen(changelog.entries), [changelog])

  // Lets the listener below be added once and still call the current onClose.
  const closeOnEscape = useEffectEvent(({ key, target }: KeyboardEvent) => {
    // Escape pressed inside a popup is meant for that popup and must not close the page as well.
    if (key === 'Escape' && !isInPopup(target)) onClose()
  })
  useEffect(() => {
    const listener = (event: KeyboardEvent) => closeOnEscape(event)
    window.addEventListener('keydown', listener)
    return () => window.removeEventListener('keydown', listener)
  }, [])

  return (
    <div className={styles.page}>
      <div className={styles.column}>
        <div className={styles.head}>
          <h1>What's new</h1>
          <IconButton label="Close" onClick={onClose}>
            <IconClose />
          </IconButton>
        </div>
        {changelog && <ReleaseNotes changelog={changelog} cutOff={cutOff ?? null} />}
      </div>
    </div>
  )
}

interface ReleaseNotesProps {
  changelog: ChangelogSnapshot
  /** Entries published after this time are marked as new. */
  cutOff: number | null
}

/**
 * An empty list has two meanings: with stale set the notes could not be loaded, otherwise there
 * are none yet. With a cutOff of 100, entries published at 90 and 100 stay unmarked and one at 120
 * is new. A null cutOff marks nothing.
 */
export function ReleaseNotes({ changelog: { entries, stale }, cutOff }: ReleaseNotesProps) {
  if (entries.length === 0) {
    return (
      <EmptyState
        icon={<IconScrollText size={20} />}
        title={stale ? 'Could not load release notes' : 'Nothing new yet'}
        detail={
          stale
            ? 'Check your connection and open this page again.'
            : 'Release notes show up here when we ship an update.'
        }
      />
    )
  }
  return (
    <>
      <ol>
        {entries.map((entry) => (
          <Entry key={entry.id} entry={entry} isNew={isUnread(entry, cutOff)} />
        ))}
      </ol>
      {stale && <Note>Showing the last list we saved.</Note>}
    </>
  )
}

/**
 * An entry whose title is NO_TITLE gets no heading, but can still carry the badge.
 */
const Entry = ({ entry: { title, body, published_at_ms }, isNew }: { entry: ChangelogEntry; isNew: boolean }) => (
  <li className={styles.entry}>
    <time dateTime={new Date(published_at_ms).toJSON()}>{formatEntryDate(published_at_ms)}</time>
    <div className={styles.body}>
      <div className={styles.title}>
        {title !== NO_TITLE && <h2>{title}</h2>}
        {isNew && <Badge tone="accent">New</Badge>}
      </div>
      {parseBody(body).map((block) =>
        block.kind === 'p' ? (
          <p key={block.text}>{block.text}</p>
        ) : (
          <ul key={block.items.join()}>
            {block.items.map((item) => (
              <li key={item}>{item}</li>
            ))}
          </ul>
        ),
      )}
    </div>
  </li>
)
