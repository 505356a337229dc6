import { memo, useEffect, useMemo, useState } from 'react'
import { ChatPanel, type ChatPanelProps } from '../../chat/panel/chat-panel.tsx'
import { Sidebar } from '../../settings/sidebar/sidebar.tsx'
import { Logo } from '../brand.tsx'
import { tesselyn } from '../bridges.ts'
import { readKeybindings } from '../keybindings.ts'
import { useOnlineStatus } from '../online-status.ts'
import { usePref } from '../prefs.ts'
import { useRendererMounted, useReportBusy } from '../reports.ts'
import { useStore } from '../store.ts'
import { useStudioConnection } from '../studio-connection.ts'
import { titleOf } from './chat-list.ts'
import { activeChatOf, busyChats, type ChatPanelEntry } from './panels.ts'
import { TitleBar } from './title-bar.tsx'
import styles from './window.module.css'
import { createWorkspace, type Workspace } from './workspace.ts'

export function WorkingWindow() {
  useRendererMounted()
  const [workspace] = useState(() => createWorkspace())
  useEffect(() => workspace.start(), [workspace])
  useEffect(() => {
    tesselyn().ensureWorkingSize()
  }, [])

  const panels = useStore(workspace.panels, (list) => list)
  const { groups, hasArrived } = useStore(workspace.chatList.store, (list) => list)
  const { activeId, activeName, placeKey, placeName } = useStore(workspace.projectsStore, (state) => state)
  const studio = useStudioConnection(workspace.projects.resolvePlace)
  const keybindings = usePref('keybindings', readKeybindings)
  const [collapsed, setCollapsed] = useState(false)
  const activeChatId = activeChatOf(panels)
  useReportBusy(busyChats(panels).size > 0)

  return (
    <div className={`app-shell ${styles.shell}`} style={{ '--sidebar-width': '268px' }}>
      <TitleBar
        projectName={placeName}
        connection={{ status: studio.settledConnStatus, readiness: studio.readiness }}
        sidebarCollapsed={collapsed}
        onToggleSidebar={() => setCollapsed(!collapsed)}
        onNewChat={workspace.newChat}
        chatTitle={titleOf(groups, activeChatId) ?? ''}
        rightRailOpen={false}
        offline={!useOnlineStatus()}
      />
      <div className={styles.body}>
        {!collapsed && (
          <Sidebar
            groups={groups}
            activeChatId={activeChatId}
            onSelectChat={workspace.selectChat}
            onNewChat={workspace.newChat}
          />
        )}
        <main className={styles.main}>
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
                theme="dark"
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
    </div>
  )
}

type Given = 'chatId' | 'panelId' | 'onChatCreated' | 'onChatUpdated' | 'onStatusChange' | 'onBackgroundSend'

interface OpenChatProps extends Omit<ChatPanelProps, Given> {
  entry: ChatPanelEntry
  workspace: Workspace
}

const OpenChat = memo(({ entry, workspace, ...facts }: OpenChatProps) => {
  const panelId = entry.id
  const reports = useMemo(
    () => ({
      onChatCreated: (chatId: string) => workspace.chatCreated(panelId, chatId),
      onChatUpdated: workspace.chatList.refreshSoon,
      onStatusChange: (status: ChatPanelEntry['status']) => workspace.panelReported(panelId, status),
      onBackgroundSend: () => workspace.newChatBeside(panelId),
    }),
    [workspace, panelId],
  )
  return (
    <div className={styles.chat} hidden={!facts.panelActive}>
      <ChatPanel {...facts} {...reports} panelId={panelId} chatId={entry.chatId} />
    </div>
  )
})
