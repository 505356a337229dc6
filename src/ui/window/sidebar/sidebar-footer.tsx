import { useState } from 'react'
import { useAuthState } from '../../base/account.ts'
import { ProfileAvatar } from '../../base/brand.tsx'
import { IconAccount, IconChevronDown } from '../../base/icons.tsx'
import { Dialog } from '../../controls/dialog.tsx'
import { AppearanceTab, type AppearanceTabProps } from '../../settings/appearance-tab.tsx'
import styles from './sidebar.module.css'

/** The user, and behind the name what can be set. */
export function SidebarFooter(appearance: AppearanceTabProps) {
  const [isOpen, setIsOpen] = useState(false)
  const auth = useAuthState()
  const user = auth?.status === 'signed-in' ? auth.user : null
  const name = user ? user.display_name || user.email || 'Signed in' : 'Customize'
  return (
    <footer className={styles.footer}>
      <button type="button" className={styles.entry} aria-label="Customize" onClick={() => setIsOpen(true)}>
        <ProfileAvatar className={styles.avatar} avatarUrl={user?.avatar_url} fallback={<IconAccount size={15} />} />
        <span className={`${styles.name} ${styles.profile}`}>{name}</span>
        <IconChevronDown size={14} className={styles.chevron} />
      </button>
      <Dialog open={isOpen} onOpenChange={setIsOpen} title="Settings">
        <AppearanceTab {...appearance} />
      </Dialog>
    </footer>
  )
}
