/*
 * Shows the outcome held in the store as a banner, and nothing while the store is empty.
 * Dismissing it or running out of time empties the store again, which hides the banner.
 */
import { useEffect } from 'react'
import type { Outcome } from '../../shared/outcome.ts'
import bannerStyles from '../account/banner.module.css'
import { IconClose } from '../base/icons.tsx'
import { type Store, useStore } from '../base/store.ts'
import { IconButton } from '../controls/button.tsx'
import styles from './export-notice.module.css'

const SHOWN_MS = 10_000

/** The result of the last export. */
export type ExportStore = Store<Outcome<{ path: string }> | undefined>

/** Says where the file is, for long enough to read it. */
export function ExportNotice({ store }: { store: ExportStore }) {
  const exported = useStore(store, (outcome) => outcome)
  // Only a success goes away by itself; a failure stays until it is dismissed. A newer outcome
  // clears the old timer, so it gets its full ten seconds.
  useEffect(() => {
    if (!exported?.ok) return
    const timer = setTimeout(() => store.set(undefined), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [store, exported])
  if (!exported) return null
  return (
    <div className={bannerStyles.banner} role={exported.ok ? 'status' : 'alert'}>
      <p className={`${bannerStyles.text} ${styles.text}`}>
        {exported.ok ? `Chat saved as ${exported.path}` : `The chat could not be saved: ${exported.error}`}
      </p>
      <IconButton label="Dismiss" size="small" onClick={() => store.set(undefined)}>
        <IconClose size={14} />
      </IconButton>
    </div>
  )
}
