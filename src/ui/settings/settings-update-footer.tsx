/*
 * Offers an update check and a way to send feedback, with one line for the check's result. The
 * check button is left out when the bridge has no `checkForUpdates`.
 */
import { useState } from 'react'
import { stackBridge, stackFn } from '../base/bridges.ts'
import { openFeedback } from '../base/feedback-event.ts'
import { IconChat, IconRefresh } from '../base/icons.tsx'
import { Note } from '../controls/note.tsx'
import styles from './settings-overlay.module.css'

export function SettingsUpdateFooter() {
  const checkForUpdates = stackFn(stackBridge(), 'checkForUpdates')
  const [isChecking, setIsChecking] = useState(false)
  const [message, setMessage] = useState('')

  async function check() {
    // `aria-disabled` leaves the button focusable but does not stop clicks, so repeated ones are
    // turned away here.
    if (isChecking) return
    setMessage('')
    setIsChecking(true)
    // A failed check becomes undefined, which leads to the fallback message and still lets
    // `isChecking` end.
    const answer = await checkForUpdates?.().catch(() => undefined)
    setMessage(answer?.message ?? 'Could not check for updates right now.')
    setIsChecking(false)
  }

  return (
    <div className={styles.footer}>
      {checkForUpdates && (
        <button type="button" className={styles.tab} aria-disabled={isChecking} onClick={check}>
          <IconRefresh size={14} />
          {isChecking ? 'Checking…' : 'Check for updates'}
        </button>
      )}
      <button type="button" className={styles.tab} onClick={() => openFeedback()}>
        <IconChat size={14} />
        Send feedback
      </button>
      <Note kind="status" className={styles.message}>
        {message}
      </Note>
    </div>
  )
}
