/*
 * Puts the working window together around one workspace that lives as long as the window does.
 * Chats, panels, projects and column settings are read from the workspace's stores and handed down
 * to the title bar, sidebar, open chats and command palette; buttons and shortcuts call back into
 * the workspace and its columns. The stored column settings pass through layoutOf together with
 * the window's width, and its answer decides which columns are drawn. While a gate is up and not
 * yet exiting, the body is inert and the shortcuts are off.
 */
import { useCallback, useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { focusComposer } from '../../chat/composer/focus.ts'
import { useAppearance } from '../../settings/use-appearance.ts'
import { tesselyn } from '../bridges.ts'
import { Spoken } from '../controls/spoken.tsx'
import { useFindBar } from '../find/find-bar.tsx'
import { readKeybindings } from '../keybindings.ts'
import { useOnlineStatus } from '../online-status.ts'
import { CommandPalette } from '../palette/command-palette.tsx'
import { usePref } from '../prefs.ts'
import { useStore } from '../store.ts'
import { useStudioConnection } from '../studio-connection.ts'
import { titleOf } from './chat-list.ts'
import { ChatSidebar } from './chat-sidebar.tsx'
import { GateScreen } from './gate-screen.tsx'
import { layoutOf, SIDEBAR_MAX, SIDEBAR_MIN, SUBAGENTS_MIN } from './layout.ts'
import { OpenChats } from './open-chats.tsx'
import { activeChatOf } from './panels.ts'
import { useRendererMounted, useReportBusy } from './reports.ts'
import { Resizer } from './resizer.tsx'
import { TitleBar } from './title-bar.tsx'
import { useGate } from './use-gate.ts'
import { useShortcuts } from './use-shortcuts.ts'
import { useFullScreen, useWindowWidth } from './use-window-state.ts'
import styles from './window.module.css'
import { createWorkspace } from './workspace.ts'

/** The window in which people work. */
export function WorkingWindow() {
  useRendererMounted()
  // The initializer function keeps later renders from building another workspace, which would lose
  // the open panels and their history.
  const [workspace] = useState(() => createWorkspace())
  // Whatever start returns serves as the effect's cleanup.
  useEffect(() => workspace.start(), [workspace])
  useEffect(() => {
    tesselyn().ensureWorkingSize()
  }, [])

  const { columns } = workspace
  const activeChatId = useStore(workspace.panels, activeChatOf)
  // Without a title the empty string also leaves out the heading in the main area.
  const chatTitle = useStore(workspace.chatList.store, ({ groups }) => titleOf(groups, activeChatId)) ?? ''
  const groups = useStore(workspace.chatList.store, (list) => list.groups)
  const placeName = useStore(workspace.projects.store, (state) => state.placeName)
  const state = useStore(columns.store, (now) => now)
  // Picking a plain boolean means that a status report renders the window again only when the
  // answer flips, not on each change in some panel.
  useReportBusy(useStore(workspace.panels, ({ panels }) => panels.some(({ status }) => status.busy)))
  const hasChat = activeChatId !== null
  // The state holds what the user chose, the layout what there is room for. Drawing must ask the
  // layout whether a column shows, as a sidebar that is not collapsed may still lack room.
  const layout = layoutOf({ ...state, windowWidth: useWindowWidth(), hasChat })
  // Who closes a column while working in it goes on writing.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only then is the focus lost
  useLayoutEffect(() => {
    // Focus falls to the body when the focused element is removed, but may still sit on an element
    // that was just hidden, so both cases are checked. The effect also runs on mount, where it
    // puts the focus in the composer if nothing else has it.
    const { activeElement, body } = document
    if (activeElement === body || activeElement?.closest('[hidden]')) focusComposer()
  }, [layout.sidebarShows, layout.railShows])

  const studio = useStudioConnection(workspace.projects.resolvePlace)
  const appearance = useAppearance()
  const isOnline = useOnlineStatus()
  const isFullScreen = useFullScreen()
  const gate = useGate()
  // An exiting gate is still drawn, but the window under it can already be used.
  const isGated = gate !== undefined && gate.phase !== 'exiting'
  const keybindings = usePref('keybindings', readKeybindings)
  const [isSearching, setIsSearching] = useState(false)
  const openSearch = useCallback(() => setIsSearching(true), [])
  const { find, findBar } = useFindBar(activeChatId)
  // Filled by the ref of the rail's box. It is state and not a ref object, because the open chats
  // must render again once the box exists, and once more with null when it goes.
  const [railElement, setRailElement] = useState<HTMLElement | null>(null)
  // Taken out singly so that the memo below hands on the same rail object until one of its parts
  // changes; other column changes, such as a new sidebar width, leave it alone.
  const { railTab, openDelegateRequest } = state
  const rail = useMemo(
    () => railElement && { element: railElement, tab: railTab, openDelegateRequest },
    [railElement, railTab, openDelegateRequest],
  )

  useShortcuts({
    bindings: keybindings,
    isOff: isGated,
    actions: {
      newChat: workspace.newChat,
      toggleSidebar: columns.toggleSidebar,
      // The shortcut also closes an open palette, whereas openSearch for the sidebar only opens
      // it.
      commandPalette: () => setIsSearching(!isSearching),
      findInChat: find,
      chatBack: () => workspace.stepInHistory(-1),
      chatForward: () => workspace.stepInHistory(1),
    },
    onDigit(digit) {
      // A digit that stands for no chat selects nothing and is answered with false.
      const chatId = workspace.chatOfDigit(digit)
      if (chatId) workspace.selectChat(chatId)
      return chatId !== undefined
    },
  })

  // Conditions that do not hold leave false or undefined in the list, which is filtered out before
  // joining.
  const classes = [
    'app-shell',
    tesselyn().platform === 'darwin' ? 'is-mac' : 'is-win',
    isFullScreen && 'is-fullscreen',
    layout.sidebarShows && 'has-sidebar',
    layout.railShows && 'has-subagents',
    styles.shell,
  ]
  // The sidebar's width comes from the stored state, the rail's from the layout, which also sets
  // the rail's upper limit.
  return (
    <div
      className={classes.filter(Boolean).join(' ')}
      style={{ '--sidebar-width': `${state.sidebarWidth}px`, '--subagents-width': `${layout.railWidth}px` }}
    >
      <TitleBar
        projectName={placeName}
        connection={{ status: studio.settledConnStatus, readiness: studio.readiness }}
        offline={!isOnline}
        chatTitle={chatTitle}
        sidebarCollapsed={!layout.sidebarShows}
        // A sidebar that has no room beside the rail gets it when the rail closes.
        onToggleSidebar={layout.sidebarFits || state.sidebarCollapsed ? columns.toggleSidebar : columns.closeRail}
        onNewChat={workspace.newChat}
        rightRailOpen={state.railOpen}
        rightRailAvailable={hasChat}
        onToggleRightRail={columns.toggleRail}
        rightRailTab={railTab}
        rightRailTabsVisible={layout.railShows && state.hasPlans}
        onRightRailTabChange={columns.setRailTab}
        minimal={isGated}
      />
      {gate && <GateScreen {...gate} />}
      <div className={styles.body} inert={isGated}>
        <ChatSidebar
          workspace={workspace}
          collapsed={!layout.sidebarShows}
          keybindings={keybindings}
          appearance={appearance}
          onOpenSearch={openSearch}
        />
        {layout.sidebarShows && (
          <Resizer
            label="Sidebar width"
            side="left"
            width={state.sidebarWidth}
            min={SIDEBAR_MIN}
            max={SIDEBAR_MAX}
            onChange={columns.setSidebarWidth}
          />
        )}
        <main className={styles.main}>
          {chatTitle && (
            <h1>
              <Spoken>{chatTitle}</Spoken>
            </h1>
          )}
          {findBar}
          <OpenChats
            workspace={workspace}
            studio={studio}
            theme={appearance.resolvedTheme}
            keybindings={keybindings}
            rail={rail}
          />
        </main>
        {layout.railShows && (
          <>
            <Resizer
              label="Right panel width"
              side="right"
              width={layout.railWidth}
              min={SUBAGENTS_MIN}
              max={layout.railMax}
              onChange={columns.setRailWidth}
            />
            <div ref={setRailElement} className={styles.rail} />
          </>
        )}
      </div>
      <CommandPalette
        open={isSearching}
        onOpenChange={setIsSearching}
        groups={groups}
        onSelectChat={workspace.selectChat}
      />
    </div>
  )
}
