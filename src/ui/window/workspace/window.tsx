/*
 * Puts the working window together from title bar, sidebar, open chats, rail, dialogs and command
 * palette. One workspace holds the chats, panels and columns in stores; the component reads the
 * parts it needs, lets `useColumns` work out what has room, and passes values down together with
 * the methods that write back. The setup ranks above the rest: while it covers the window, the
 * body is hidden and shortcuts are off.
 */
import { useCallback, useEffect, useState } from 'react'
import { OpsBannerBar } from '../../account/ops-banner.tsx'
import { SignInRequired } from '../../account/sign-in-card.tsx'
import { tesselyn } from '../../base/bridges.ts'
import { readKeybindings } from '../../base/keybindings.ts'
import { lazyView } from '../../base/lazy-view.tsx'
import { hasUsablePlaceName } from '../../base/names.ts'
import { useOnlineStatus } from '../../base/online-status.ts'
import { usePref } from '../../base/prefs.ts'
import { useStore } from '../../base/store.ts'
import { useStudioConnection } from '../../base/studio-connection.ts'
import { isModalOpen } from '../../controls/popups.ts'
import { Spoken } from '../../controls/spoken.tsx'
import { useAppearance } from '../../settings/use-appearance.ts'
import { ExportNotice } from '../export-notice.tsx'
import { useFindBar } from '../find/find-bar.tsx'
import { CommandPalette } from '../palette/command-palette.tsx'
import { titleOf } from './chat-list.ts'
import { ChatSidebar } from './chat-sidebar.tsx'
import { SIDEBAR_MAX, SIDEBAR_MIN, SUBAGENTS_MIN } from './layout.ts'
import { OpenChats } from './open-chats.tsx'
import { activeChatOf } from './panels.ts'
import { useRendererMounted, useReportBusy } from './reports.ts'
import { Resizer } from './resizer.tsx'
import { TitleBar } from './title-bar.tsx'
import { useColumns } from './use-columns.ts'
import { useSetup } from './use-setup.ts'
import { useShortcuts } from './use-shortcuts.ts'
import { useFullScreen } from './use-window-state.ts'
import styles from './window.module.css'
import { WindowDialogs } from './window-dialogs.tsx'
import { createWorkspace } from './workspace.ts'

/**
 * The imports sit inside functions, so this code is fetched on demand and not together with the
 * window.
 */
const SetupScreens = lazyView(async () => (await import('./setup-screens.tsx')).SetupScreens)
const WhatsNewTab = lazyView(async () => (await import('../../account/whats-new-tab.tsx')).WhatsNewTab)

/** The window in which people work. */
export function WorkingWindow() {
  useRendererMounted()
  // The initializer keeps one workspace for as long as the window is mounted; made in the render
  // itself, it would lose its stores each time. `start` runs after the first commit, and what it
  // returns is the effect's cleanup.
  const [workspace] = useState(() => createWorkspace())
  useEffect(() => workspace.start(), [workspace])

  const { columns } = workspace
  const activeChatId = useStore(workspace.panels, activeChatOf)
  const isWhatsNewOpen = useStore(workspace.whatsNewOpen, (isOpen) => isOpen)
  // While the tab with the news is open, the active chat stays selected but counts as absent for
  // the columns, the find bar and the rail button.
  const hasChat = activeChatId !== null && !isWhatsNewOpen
  const groups = useStore(workspace.chatList.store, (list) => list.groups)
  const chatTitle = titleOf(groups, activeChatId) ?? ''
  const placeName = useStore(workspace.projects.store, (state) => state.placeName)
  const shown = useColumns(columns, hasChat)
  // Runs in chats that are not on screen count as well.
  useReportBusy(useStore(workspace.panels, ({ panels }) => panels.some(({ status }) => status.busy)))

  const studio = useStudioConnection(workspace.projects.resolvePlace)
  const appearance = useAppearance()
  const isOnline = useOnlineStatus()
  const isFullScreen = useFullScreen()
  const setup = useSetup(columns)
  // A first start shows its checklist sooner without the chats behind it. Once there, they stay: their runs go on.
  const [hasBody, setHasBody] = useState(setup.onboarded)
  // Set during the render, so React repeats it at once and the body needs no frame of its own. The
  // test of `hasBody` ends the repetition, and no line sets it back to false.
  if (setup.onboarded && !hasBody) setHasBody(true)
  const keybindings = usePref('keybindings', readKeybindings)
  const [isSearching, setIsSearching] = useState(false)
  const openSearch = useCallback(() => setIsSearching(true), [])
  const { find, findBar } = useFindBar(hasChat ? activeChatId : null)
  const isSidebarHidden = !shown.sidebarShows && !shown.sidebarFloats
  // In a narrow window the switch only floats the sidebar or takes it away. The title bar uses
  // `columns.closeRail` instead when the rail is in the way: at 900 wide with the rail open, the
  // sidebar is out of sight without being collapsed, and toggling would collapse it instead of
  // showing it.
  const toggleSidebar = shown.isNarrow ? () => columns.floatSidebar(!shown.sidebarFloats) : columns.toggleSidebar
  // Only a rail beside the chat takes width from it and can be resized; one that floats does
  // neither.
  const isRailBeside = shown.railShows && !shown.railFloats
  // A sidebar that has no room beside the rail gets it when the rail closes.
  const isRailInTheWay = !shown.isNarrow && !shown.sidebarFits && !shown.sidebarCollapsed

  useShortcuts({
    bindings: keybindings,
    // Behind a dialog, shortcuts would move the focus to a field that nobody sees. They still work over the command
    // palette.
    isOff: () => setup.isCovering || (isModalOpen() && !isSearching),
    actions: {
      newChat: workspace.newChat,
      toggleSidebar,
      commandPalette: () => setIsSearching(!isSearching),
      // The palette and floating panels go first, as they would lie over the find bar. `find`
      // comes last, so that the focus ends there.
      findInChat() {
        setIsSearching(false)
        shown.closeFloating()
        find()
      },
      chatBack: () => workspace.stepInHistory(-1),
      chatForward: () => workspace.stepInHistory(1),
    },
    // The result says whether the digit led to a chat. With three chats, 2 selects the second and
    // 9 the last.
    onDigit(digit) {
      const chatId = workspace.chatOfDigit(digit)
      if (chatId) workspace.selectChat(chatId)
      return chatId !== undefined
    },
  })

  // A sidebar or rail that floats gets no `has-` class, because the layout reserves no room for
  // it. The filter drops the entries that are false.
  const classes = [
    'app-shell',
    tesselyn().platform === 'darwin' ? 'is-mac' : 'is-win',
    isFullScreen && 'is-fullscreen',
    shown.sidebarShows && 'has-sidebar',
    isRailBeside && 'has-subagents',
    styles.shell,
  ]
  // The body is hidden during setup, not unmounted, so the open chats keep their state. The same
  // holds under the news tab, where `OpenChats` is merely told that it is covered. A press on the
  // backdrop closes whatever floats.
  return (
    <div
      className={classes.filter(Boolean).join(' ')}
      style={{ '--sidebar-width': `${shown.sidebarWidth}px`, '--subagents-width': `${shown.railWidth}px` }}
    >
      <TitleBar
        projectName={placeName}
        connection={{ status: studio.settledConnStatus, readiness: studio.readiness }}
        offline={!isOnline}
        chatTitle={chatTitle}
        sidebarCollapsed={isSidebarHidden}
        onToggleSidebar={isRailInTheWay ? columns.closeRail : toggleSidebar}
        onNewChat={workspace.newChat}
        rightRailOpen={shown.railOpen}
        rightRailAvailable={hasChat}
        onToggleRightRail={columns.toggleRail}
        rightRailTab={shown.railTab}
        rightRailTabsVisible={shown.railShows && shown.hasPlans}
        onRightRailTabChange={columns.setRailTab}
        minimal={setup.isCovering}
      />
      {(setup.isCovering || setup.gate) && (
        <SetupScreens
          setup={setup}
          look={appearance}
          studio={studio}
          placeName={hasUsablePlaceName(placeName) ? placeName : undefined}
        />
      )}
      {hasBody && (
        <div className={styles.body} hidden={setup.isCovering}>
          <ChatSidebar
            workspace={workspace}
            collapsed={isSidebarHidden}
            floats={shown.sidebarFloats}
            keybindings={keybindings}
            onOpenSearch={openSearch}
          />
          {shown.isFloating && <div className={styles.backdrop} onPointerDown={shown.closeFloating} />}
          <main className={styles.main}>
            {shown.sidebarShows && (
              <Resizer
                label="Sidebar width"
                side="left"
                width={shown.sidebarWidth}
                min={SIDEBAR_MIN}
                max={SIDEBAR_MAX}
                onChange={columns.setSidebarWidth}
              />
            )}
            {chatTitle && !isWhatsNewOpen && (
              <h1>
                <Spoken>{chatTitle}</Spoken>
              </h1>
            )}
            {findBar}
            <div className={styles.banners}>
              {setup.needsSignIn && <SignInRequired />}
              <OpsBannerBar />
              <ExportNotice store={workspace.exported} />
            </div>
            {isWhatsNewOpen && <WhatsNewTab onClose={() => workspace.whatsNewOpen.set(false)} />}
            <OpenChats
              workspace={workspace}
              studio={studio}
              theme={appearance.resolvedTheme}
              keybindings={keybindings}
              rail={shown.rail}
              isCovered={setup.isCovering || isWhatsNewOpen}
            />
            {isRailBeside && (
              <Resizer
                label="Right panel width"
                side="right"
                width={shown.railWidth}
                min={SUBAGENTS_MIN}
                max={shown.railMax}
                onChange={columns.setRailWidth}
              />
            )}
          </main>
          {shown.railShows && <div ref={shown.setRailElement} className={styles.rail} data-floats={shown.railFloats} />}
        </div>
      )}
      <WindowDialogs workspace={workspace} setup={setup} appearance={appearance} />
      <CommandPalette
        open={isSearching}
        onOpenChange={setIsSearching}
        groups={groups}
        onSelectChat={workspace.selectChat}
      />
    </div>
  )
}
