/*
 * Shows the current notice from the backend as a strip, with an optional link. OpsBannerBar
 * decides whether to show it, and the strip's dismiss button writes the banner's id to the
 * preference that the bar compares against.
 */
import type { OpsBanner } from '../../shared/stack.ts'
import { useOpsNotice } from '../base/account.ts'
import { IconClose } from '../base/icons.tsx'
import { openInBrowser } from '../base/open-in-browser.ts'
import { readPref, usePref, writePref } from '../base/prefs.ts'
import { Button, IconButton } from '../controls/button.tsx'
import styles from './banner.module.css'

const DISMISSED_PREF = 'dismissedBannerId'

/** What the backend has to tell all users, such as an outage. A critical banner cannot be dismissed. */
export function OpsBannerBar() {
  const banner = useOpsNotice()?.banner
  const dismissedId = usePref(DISMISSED_PREF, () => readPref<unknown>(DISMISSED_PREF, null))
  // Only the last dismissed id is kept, so a banner with another id shows again. The level is
  // checked first: a banner that turns critical under a dismissed id comes back.
  return banner && (banner.level === 'critical' || banner.id !== dismissedId) && <OpsBannerStrip {...banner} />
}

export const OpsBannerStrip = ({ id, text, level, link_url, link_label }: OpsBanner) => (
  <div className={styles.banner} data-level={level} role={level === 'info' ? 'status' : 'alert'}>
    <p className={styles.text}>{text}</p>
    {link_url && (
      <Button size="small" onClick={() => openInBrowser(link_url)}>
        {link_label || 'Learn more'}
      </Button>
    )}
    {level !== 'critical' && (
      <IconButton label="Dismiss" size="small" onClick={() => writePref(DISMISSED_PREF, id)}>
        <IconClose size={14} />
      </IconButton>
    )}
  </div>
)
