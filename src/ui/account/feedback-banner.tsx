/*
 * Asks for feedback in a settings section once the user has at least BANNER_MIN_CHATS chats and
 * the stored time has passed. On mount, pinIfDue decides and its answer sets the visibility. The
 * decision lives in isPinned, outside React, so a remount within the same page keeps the banner.
 * Either button unpins it and stores a later time, and the primary one also opens the feedback
 * dialog.
 */
import { useEffect, useState } from 'react'
import { tesselyn } from '../base/bridges.ts'
import { openFeedback } from '../base/feedback-event.ts'
import { readPlainPref, writePref } from '../base/prefs.ts'
import { Button } from '../controls/button.tsx'
import { Note } from '../controls/note.tsx'
import { SettingsSection } from '../controls/rows.tsx'
import styles from './account-panel.module.css'

const NEXT_AT_PREF = 'feedbackBannerNextAt'
const DAY_MS = 86_400_000
const BANNER_MIN_CHATS = 3
const BANNER_SNOOZE_MS = 30 * DAY_MS
const BANNER_ANSWERED_MS = 120 * DAY_MS

/** Once shown, the banner stays until it is answered or the page is reloaded. */
let isPinned = false

async function pinIfDue(): Promise<boolean> {
  if (isPinned || Date.now() < readPlainPref<number>(NEXT_AT_PREF, 0)) return isPinned
  // A failed listing counts as no chats. Nothing is stored then, so the next mount tries again.
  const groups = await tesselyn()
    .listChatsByProject()
    .catch(() => [])
  isPinned = groups.flatMap(({ chats }) => chats).length >= BANNER_MIN_CHATS
  // The snooze starts at the first showing, so a reload without an answer hides the banner for 30
  // days.
  if (isPinned) writePref(NEXT_AT_PREF, Date.now() + BANNER_SNOOZE_MS)
  return isPinned
}

/** Now and then asks users who have worked with Orvane what they think of it. */
export function FeedbackBanner() {
  const [isVisible, setIsVisible] = useState(isPinned)
  useEffect(() => void pinIfDue().then(setIsVisible), [])
  if (!isVisible) return null

  const closeFor = (ms: number) => {
    isPinned = false
    writePref(NEXT_AT_PREF, Date.now() + ms)
    setIsVisible(false)
  }
  const giveFeedback = () => {
    closeFor(BANNER_ANSWERED_MS)
    openFeedback()
  }
  return (
    <SettingsSection>
      <div className={styles.identity}>
        <div className={styles.names}>
          <p className={styles.question}>How is Orvane working for you?</p>
          <Note>Tell us what to fix or build next.</Note>
        </div>
        <div className={styles.buttons}>
          <Button kind="primary" onClick={giveFeedback}>
            Give feedback
          </Button>
          <Button kind="ghost" onClick={() => closeFor(BANNER_SNOOZE_MS)}>
            Not now
          </Button>
        </div>
      </div>
    </SettingsSection>
  )
}
