/*
 * Shows an update notice when statuses are known, and below it a button with the user's picture
 * and name that opens the account settings. Sign-in state and update statuses come from hooks and
 * may both be absent; the button then reads Customize and no notice is drawn. The Discord button
 * depends on an invite URL being set.
 */
import { useId } from 'react'
import { DISCORD_INVITE_URL } from '../../../shared/build-settings.ts'
import { SidebarUpdate } from '../../account/sidebar-update.tsx'
import { openDiscord, useAuthState, useUpdateStatuses } from '../../base/account.ts'
import { ProfileAvatar } from '../../base/brand.tsx'
import { IconAccount, IconChevronDown, IconDiscord } from '../../base/icons.tsx'
import { openSettingsAccount } from '../../base/settings-events.ts'
import { IconButton } from '../../controls/button.tsx'
import { SpokenLabel } from '../../controls/spoken.tsx'
import { Tooltip } from '../../controls/tooltip.tsx'
import styles from './sidebar.module.css'

/** The sidebar's footer: an update that waits, and the user, behind whose name the settings are. */
export function SettingsMenu() {
  // Ties the spoken label to the button, so that it is called Customize for screen readers
  // whatever name is shown.
  const buttonId = useId()
  const auth = useAuthState()
  const updates = useUpdateStatuses()
  const user = auth?.status === 'signed-in' ? auth.user : null
  // An empty display name falls through to the email as well, and a user with neither reads as
  // Signed in.
  const name = user ? user.display_name || user.email || 'Signed in' : 'Customize'
  return (
    <footer className={styles.footer}>
      {updates && <SidebarUpdate statuses={updates} />}
      <div className={styles.profileRow}>
        <SpokenLabel htmlFor={buttonId}>Customize</SpokenLabel>
        <Tooltip label="Settings" side="top">
          <button type="button" className={styles.entry} id={buttonId} onClick={openSettingsAccount}>
            <ProfileAvatar
              className={styles.avatar}
              avatarUrl={user?.avatar_url}
              fallback={<IconAccount size={15} />}
            />
            <span className={`${styles.name} ${styles.profile}`}>{name}</span>
            <IconChevronDown size={14} className={styles.chevron} />
          </button>
        </Tooltip>
        {DISCORD_INVITE_URL && (
          <IconButton label="Discord community" spokenLabel="Open Discord" tooltipSide="top" onClick={openDiscord}>
            <IconDiscord />
          </IconButton>
        )}
      </div>
    </footer>
  )
}
