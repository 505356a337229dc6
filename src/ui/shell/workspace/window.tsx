import { useEffect, useMemo, useRef, useState } from 'react'
import { UNCONNECTED_ID } from '../../../shared/chats.ts'
import { CommandPalette } from '../../settings/palette/command-palette.tsx'
import { Sidebar, type SidebarActions } from '../../settings/sidebar/sidebar.tsx'
import { useAppearance } from '../../settings/use-appearance.ts'
import { Logo } from '../brand.tsx'
import { tesselyn } from '../bridges.ts'
import { FindBar } from '../find/find-bar.tsx'
import { globalAccelerator, readKeybindings } from '../keybindings.ts'
import { useOnlineStatus } from '../online-status.ts'
import { usePref } from '../prefs.ts'
import { useRendererMounted, useReportBusy } from '../reports.ts'
import { useStore } from '../store.ts'
import { useStudioConnection } from '../studio-connection.ts'
import { titleOf } from './chat-list.ts'
import { SIDEBAR_DEFAULT, SIDEBAR_MAX, SIDEBAR_MIN } from './layout.ts'
import { OpenChat } from './open-chat.tsx'
import { activeChatOf, busyChats, waitingChats } from './panels.ts'
import { Resizer } from './resizer.tsx'
import { TitleBar } from './title-bar.tsx'
import { useShortcuts } from './use-shortcuts.ts'
import { useFullScreen, useStoredState } from './use-window-state.ts'
import styles from './window.module.css'
import { createWorkspace, type Workspace } from './workspace.ts'

const sidebarActions = (workspace: Workspace, onOpenSearch: () => void): SidebarActions => ({
  onSelectChat: workspace.selectChat,
  onNewChat: workspace.newChat,
  onOpenSearch,
  onRenameChat: workspace.renameChat,
  onDeleteChat: workspace.deleteChat,
  onMoveChat: workspace.projects.moveChat,
  onCreateProject: workspace.projects.create,
  onRenameProject: workspace.projects.rename,
  onDeleteProject: workspace.projects.remove,
  onMergeProject: workspace.projects.merge,
  onLinkPlace: workspace.projects.linkPlace,
  onUnlinkPlace: workspace.projects.unlinkPlace,
  onNewChatInProject: workspace.projects.startChatIn,
})

const windowClass = (platform: string, isFullScreen: boolean, hasSidebar: boolean) =>
  [
    'app-shell',
    platform === 'darwin' ? 'is-mac' : 'is-win',
    isFullScreen && 'is-fullscreen',
    hasSidebar && 'has-sidebar',
    styles.shell,
  ]
    .filter(Boolean)
    .join(' ')

/** The window in which people work. */
export function WorkingWindow() {
  useRendererMounted()
  const [workspace] = useState(() => createWorkspace())
  useEffect(() => workspace.start(), [workspace])
  useEffect(() => {
    tesselyn().ensureWorkingSize()
  }, [])

  const panels = useStore(workspace.panels, (list) => list)
  const { groups, hasArrived } = useStore(workspace.chatList.store, (list) => list)
  const { activeId, activeName, placeKey, placeName, unlinkedPlace, expandProject } = useStore(
    workspace.projectsStore,
    (state) => state,
  )
  const studio = useStudioConnection(workspace.projects.resolvePlace)
  const appearance = useAppearance()
  const isOnline = useOnlineStatus()
  const isFullScreen = useFullScreen()
  const keybindings = usePref('keybindings', readKeybindings)
  const [sidebarCollapsed, setSidebarCollapsed] = useStoredState(false, 'sidebarCollapsed')
  const [sidebarWidth, setSidebarWidth] = useStoredState(SIDEBAR_DEFAULT, 'sidebarWidth')
  const [isSearching, setIsSearching] = useState(false)
  const [finding, setFinding] = useState<{ restoreFocus: Element | null }>()
  const findField = useRef<HTMLInputElement>(null)

  const activeChatId = activeChatOf(panels)
  const busyChatIds = useMemo(() => busyChats(panels), [panels])
  const needsInputChatIds = useMemo(() => waitingChats(panels), [panels])
  useReportBusy(panels.panels.some(({ status }) => status.busy))

  const focusShortcut = globalAccelerator(keybindings.focusNeedsInput)
  useEffect(() => {
    tesselyn().setFocusNeedsInputShortcut(focusShortcut)
  }, [focusShortcut])

  const toggleSidebar = () => setSidebarCollapsed(!sidebarCollapsed)
  useShortcuts({
    bindings: keybindings,
    actions: {
      newChat: workspace.newChat,
      toggleSidebar,
      commandPalette: () => setIsSearching(!isSearching),
      findInChat() {
        if (finding) findField.current?.select()
        else setFinding({ restoreFocus: document.activeElement })
      },
      chatBack: () => workspace.stepInHistory(-1),
      chatForward: () => workspace.stepInHistory(1),
    },
    onDigit(digit) {
      const chatId = workspace.chatOfDigit(digit)
      if (chatId) workspace.selectChat(chatId)
      return chatId !== undefined
    },
  })
  const actions = useMemo(() => sidebarActions(workspace, () => setIsSearching(true)), [workspace])

  return (
    <div
      className={windowClass(tesselyn().platform, isFullScreen, !sidebarCollapsed)}
      data-platform={tesselyn().platform}
      style={{ '--sidebar-width': `${sidebarWidth}px` }}
    >
      <TitleBar
        projectName={placeName}
        connection={{ status: studio.settledConnStatus, readiness: studio.readiness }}
        sidebarCollapsed={sidebarCollapsed}
        onToggleSidebar={toggleSidebar}
        onNewChat={workspace.newChat}
        chatTitle={titleOf(groups, activeChatId) ?? ''}
        rightRailOpen={false}
        offline={!isOnline}
      />
      <div className={styles.body}>
        <Sidebar
          groups={groups}
          loading={!hasArrived}
          activeChatId={activeChatId}
          draftActive={activeChatId === null}
          busyChatIds={busyChatIds}
          needsInputChatIds={needsInputChatIds}
          expandProject={expandProject}
          collapsed={sidebarCollapsed}
          activeProjectId={activeId === UNCONNECTED_ID ? null : activeId}
          connectedPlace={placeKey === null ? null : { key: placeKey, name: placeName }}
          unlinkedPlace={unlinkedPlace}
          keybindings={keybindings}
          appearance={appearance}
          actions={actions}
        />
        {!sidebarCollapsed && (
          <Resizer
            label="Sidebar width"
            side="left"
            width={sidebarWidth}
            min={SIDEBAR_MIN}
            max={SIDEBAR_MAX}
            onChange={setSidebarWidth}
          />
        )}
        <main className={styles.main}>
          {finding && (
            <FindBar
              chatId={activeChatId}
              field={findField}
              restoreFocus={finding.restoreFocus}
              onClose={() => setFinding(undefined)}
            />
          )}
          {hasArrived ? (
            panels.panels.map((entry) => (
              <OpenChat
                key={entry.id}
                entry={entry}
                workspace={workspace}
                panelActive={entry.id === panels.activePanelId}
                projectId={activeId}
                projectName={activeName}
                firstRun={groups.every(({ chats }) => chats.length === 0)}
                placeKey={placeKey}
                placeName={placeName}
                theme={appearance.resolvedTheme}
                connStatus={studio.connStatus}
                readiness={studio.readiness}
                availableModels={studio.availableModels}
                defaultModel={studio.defaultModel}
                studioPlayActive={studio.studioPlayActive}
                keybindings={keybindings}
              />
            ))
          ) : (
            <div className={styles.loading} role="status">
              <Logo markOnly />
              Loading…
            </div>
          )}
        </main>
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
