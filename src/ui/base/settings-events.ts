const OPEN_ACCOUNT = 'tesselyn:open-settings-account'
const OPEN_TAB = 'tesselyn:open-settings-tab'

/** The tabs that other views may link to. */
const LINKED_TABS = ['account', 'usage', 'advanced'] as const
type LinkedTab = (typeof LINKED_TABS)[number]

/** Without a tab, open settings stay on the tab that they show. */
export interface SettingsRequest {
  tab?: LinkedTab
}

export const openSettingsAccount = (): void => void window.dispatchEvent(new CustomEvent(OPEN_ACCOUNT))

export const openSettingsTab = (tab: LinkedTab): void =>
  void window.dispatchEvent(new CustomEvent(OPEN_TAB, { detail: { tab } }))

/** Returns the function that unsubscribes. */
export function onOpenSettings(listener: (request: SettingsRequest) => void): () => void {
  const subscription = new AbortController()
  const onTab = (event: Event) =>
    listener({ tab: LINKED_TABS.find((tab) => tab === (event as CustomEvent).detail?.tab) })
  window.addEventListener(OPEN_ACCOUNT, () => listener({ tab: 'account' }), { signal: subscription.signal })
  window.addEventListener(OPEN_TAB, onTab, { signal: subscription.signal })
  return () => subscription.abort()
}
