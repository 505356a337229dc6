import { readPlainPref, writePref } from '../../base/prefs.ts'
import type { RailTab } from '../../base/rail-tab.ts'
import { change, createStore } from '../../base/store.ts'
import { readableRailWidth, SIDEBAR_DEFAULT, SUBAGENTS_DEFAULT } from './layout.ts'

export interface ColumnsState {
  sidebarCollapsed: boolean
  /** The user asked for the sidebar in a window that has no room for it, so it lies over the chat. */
  sidebarFloats: boolean
  sidebarWidth: number
  railOpen: boolean
  railTab: RailTab
  railWidth: number
  /** The chat on screen has plans to show in the rail. */
  hasPlans: boolean
  /** The subagent that was asked for last; the nonce makes each request a new one. */
  openDelegateRequest: { id: string; nonce: number } | null
}

/**
 * What stands beside the chat: the sidebar on its left, and on its right a rail with its plans and subagents. Widths
 * are as the user chose them; a narrow window shows less.
 */
export function createColumns() {
  const store = createStore<ColumnsState>({
    sidebarCollapsed: readPlainPref<boolean>('sidebarCollapsed', false),
    sidebarWidth: readPlainPref<number>('sidebarWidth', SIDEBAR_DEFAULT),
    sidebarFloats: false,
    railOpen: false,
    railTab: 'plan',
    railWidth: readPlainPref('rightRailWidth', readPlainPref<number>('subagentsWidth', SUBAGENTS_DEFAULT)),
    hasPlans: false,
    openDelegateRequest: null,
  })

  function set(changes: Partial<ColumnsState>) {
    const before = store.get()
    change(store, changes)
    const now = store.get()
    if (now.sidebarCollapsed !== before.sidebarCollapsed) writePref('sidebarCollapsed', now.sidebarCollapsed)
    if (now.sidebarWidth !== before.sidebarWidth) writePref('sidebarWidth', now.sidebarWidth)
    if (now.railWidth !== before.railWidth) {
      writePref('rightRailWidth', now.railWidth)
      writePref('subagentsWidth', now.railWidth)
    }
  }
  const openToRead = (railTab: RailTab, more?: Partial<ColumnsState>) =>
    set({ railOpen: true, railTab, railWidth: readableRailWidth(store.get().railWidth), ...more })

  return {
    store,
    toggleSidebar: () => set({ sidebarCollapsed: !store.get().sidebarCollapsed }),
    floatSidebar: (sidebarFloats: boolean) => set({ sidebarFloats }),
    showSidebar: () => set({ sidebarCollapsed: false }),
    setSidebarWidth: (sidebarWidth: number) => set({ sidebarWidth }),
    setRailWidth: (railWidth: number) => set({ railWidth }),
    setRailTab: (railTab: RailTab) => set({ railTab }),
    closeRail: () => set({ railOpen: false }),
    toggleRail() {
      const { railOpen, hasPlans } = store.get()
      if (railOpen) set({ railOpen: false })
      else if (hasPlans) openToRead('plan', { sidebarFloats: false })
      else set({ railOpen: true, railTab: 'subagents', sidebarFloats: false })
    },
    showPlans: () => openToRead('plan'),
    showSubagent: (id: string) => openToRead('subagents', { openDelegateRequest: { id, nonce: Date.now() } }),
    /** Reported by the chat on screen. Without plans the rail's tab for plans closes. */
    plansChanged(hasPlans: boolean) {
      const { railOpen, railTab } = store.get()
      set({ hasPlans, railOpen: railOpen && (hasPlans || railTab !== 'plan') })
    },
  }
}
