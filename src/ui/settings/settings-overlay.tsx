/*
 * Shows the settings in a dialog: a list of tabs, the pane of one of them, and a footer.
 * `SettingsOverlay` builds the frame and reads the build info, and `Settings` fills it with the
 * tab that `useTabs` reports. Clicks and requests from outside both pass through that hook's
 * `select`, which marks a tab as pending until a timer swaps the pane. During a switch there are
 * thus two tabs to keep apart: the one still shown and the one already selected.
 */
import { Dialog } from '@base-ui/react/dialog'
import { useEffect, useEffectEvent, useState } from 'react'
import { AccountPanel } from '../account/account-panel.tsx'
import { FeedbackBanner } from '../account/feedback-banner.tsx'
import type { AppearanceChoice } from '../base/appearance.ts'
import { IconAccount, IconAgent, IconClose, IconMonitor, IconSettings, IconUsage } from '../base/icons.tsx'
import type { SettingsRequest } from '../base/settings-events.ts'
import { type BuildInfo, useStackInfo } from '../base/stack-info.ts'
import { focusComposer } from '../chat/composer/focus.ts'
import { Button } from '../controls/button.tsx'
import dialogStyles from '../controls/dialog.module.css'
import { AdvancedTab, type OnboardingActions } from './advanced-tab.tsx'
import { AgentTab } from './agent-tab.tsx'
import { AppearanceTab } from './appearance-tab.tsx'
import styles from './settings-overlay.module.css'
import { SettingsUpdateFooter } from './settings-update-footer.tsx'
import { UsageTab } from './usage/usage-tab.tsx'

/**
 * `as const` keeps the ids literal, so that `TabId` follows from this list. A new tab also needs
 * its own branch in `Settings`, or its pane shows just a title.
 */
const TABS = [
  { id: 'account', label: 'Account', Icon: IconAccount },
  { id: 'agent', label: 'Agent', Icon: IconAgent },
  { id: 'usage', label: 'Usage', Icon: IconUsage },
  { id: 'appearance', label: 'Appearance', Icon: IconMonitor },
  { id: 'advanced', label: 'Advanced', Icon: IconSettings },
] as const

type TabId = (typeof TABS)[number]['id']

/**
 * How long the old pane stays, marked with `data-leaving`, before the next one replaces it.
 */
const TAB_FADE_MS = 140

interface SettingsOverlayProps extends OnboardingActions {
  open: boolean
  onOpenChange: (open: boolean) => void
  /** The latest request to open the settings; each new object is followed once. */
  request: SettingsRequest
  appearance: AppearanceChoice
}

/** The button that opened the settings may be gone: "Add key" leaves with its notice once there is a key. */
function focusAfterClosing(isOpen: boolean) {
  // The dialog reports the end of opening too, and the focus must not be moved then. After
  // closing, the composer gets it only if it has fallen back to the body, so an opener that is
  // still there keeps it.
  if (isOpen) return
  // The dialog still has the focus here, and gives it back as it leaves the page.
  requestAnimationFrame(() => document.activeElement === document.body && focusComposer())
}

export function SettingsOverlay({ open, onOpenChange, ...content }: SettingsOverlayProps) {
  const info = useStackInfo()
  return (
    <Dialog.Root open={open} onOpenChange={onOpenChange} onOpenChangeComplete={focusAfterClosing}>
      <Dialog.Portal>
        <Dialog.Backdrop className={dialogStyles.backdrop} />
        <Dialog.Viewport className={dialogStyles.viewport}>
          <Dialog.Popup className={`${dialogStyles.popup} ${styles.popup}`}>
            <Settings {...content} info={info} />
            <Dialog.Close
              render={<Button kind="ghost" className={dialogStyles.close} aria-label="Close settings" data-icon-only />}
            >
              <IconClose />
            </Dialog.Close>
          </Dialog.Popup>
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  )
}

/** The shown tab fades out first; the tab that was selected last by then takes its place. */
function useTabs(request: SettingsRequest) {
  // The tab of the first request is shown directly, without a fade.
  const [tab, setTab] = useState<TabId>(request.tab ?? 'account')
  const [pendingTab, setPendingTab] = useState<TabId>()
  const isLeaving = pendingTab !== undefined
  const select = (next: TabId) => {
    // Selecting the shown tab does nothing unless a switch is under way; then it calls that switch
    // off. From 'account', clicking 'usage' and then 'account' within 140 ms lands on 'account'
    // again.
    if (next !== tab || isLeaving) setPendingTab(next)
  }

  // An effect event reads the latest `pendingTab` when the timer fires, even though the effect did
  // not run again for it.
  const land = useEffectEvent(() => {
    setTab(pendingTab ?? tab)
    setPendingTab(undefined)
  })
  // Depends on `isLeaving` alone, so a later click does not restart the fade: 'agent' at 0 ms and
  // 'usage' at 100 ms show 'usage' at about 140 ms.
  useEffect(() => {
    if (!isLeaving) return
    const timer = setTimeout(land, TAB_FADE_MS)
    return () => clearTimeout(timer)
  }, [isLeaving])

  const [followed, setFollowed] = useState(request)
  // Setting state during render makes React render again before it updates the page. Storing the
  // request first ends the loop, and comparing objects lets a second request for the same tab
  // count as new.
  if (request !== followed) {
    setFollowed(request)
    if (request.tab) select(request.tab)
  }
  // `selectedTab` marks the button at once, while `tab` decides which pane is on the page.
  return { tab, selectedTab: pendingTab ?? tab, isLeaving, select }
}

interface SettingsProps extends Omit<SettingsOverlayProps, 'open' | 'onOpenChange'> {
  info?: BuildInfo
}

function Settings({ request, appearance, info, ...onboarding }: SettingsProps) {
  const { tab, selectedTab, isLeaving, select } = useTabs(request)
  // Uses the shown tab, so the title changes together with the pane and not at the click. The pane
  // is keyed by that tab too, so a switch builds it anew and no scroll position carries over.
  const title = <Dialog.Title className={styles.title}>{TABS.find(({ id }) => id === tab)?.label}</Dialog.Title>
  return (
    <div className={styles.columns}>
      <div className={styles.side}>
        <nav className={styles.tabs} aria-label="Settings sections">
          {TABS.map(({ id, label, Icon }) => (
            <button
              key={id}
              type="button"
              className={styles.tab}
              aria-current={id === selectedTab ? 'page' : undefined}
              onClick={() => select(id)}
            >
              <Icon />
              {label}
            </button>
          ))}
        </nav>
        <SettingsUpdateFooter />
      </div>
      <div key={tab} className={styles.pane} data-leaving={isLeaving}>
        <div className={styles.head}>{title}</div>
        <div className={styles.page}>
          {tab === 'account' && <FeedbackBanner />}
          {tab === 'account' && <AccountPanel info={info} />}
          {tab === 'agent' && <AgentTab unpackaged={info?.isPackaged === false} />}
          {tab === 'usage' && <UsageTab />}
          {tab === 'appearance' && <AppearanceTab {...appearance} />}
          {tab === 'advanced' && <AdvancedTab info={info} focusesKey={request.tab === 'advanced'} {...onboarding} />}
        </div>
      </div>
    </div>
  )
}
