import { memo, useMemo } from 'react'
import { Logo } from '../../base/brand.tsx'
import { useStore } from '../../base/store.ts'
import type { StudioConnectionState } from '../../base/studio-connection.ts'
import { ChatPanel } from '../../chat/chat-panel.tsx'
import type { ChatPanelProps } from '../../chat/chat-panel-props.ts'
import type { PanelStatus } from '../../chat/panel-status.ts'
import type { ChatPanelEntry } from './panels.ts'
import styles from './window.module.css'
import type { Workspace } from './workspace.ts'

interface OpenChatsProps extends Pick<ChatPanelProps, 'theme' | 'keybindings' | 'rail'> {
  workspace: Workspace
  studio: StudioConnectionState
  /** A set-up screen or the release notes are shown in place of the chats. */
  isCovered: boolean
}

/** All open chats, of which one is on screen. The others are not laid out, but live on. */
export function OpenChats({ workspace, studio, rail, isCovered, ...looks }: OpenChatsProps) {
  const { panels, activePanelId } = useStore(workspace.panels, (list) => list)
  const hasArrived = useStore(workspace.chatList.store, (list) => list.hasArrived)
  const firstRun = useStore(workspace.chatList.store, ({ groups }) => groups.every(({ chats }) => chats.length === 0))
  const { activeId, activeName, placeKey, placeName, formerPlaceKeys } = useStore(
    workspace.projects.store,
    (state) => state,
  )
  if (!hasArrived) {
    return isCovered ? null : (
      <div className={styles.loading} role="status">
        <Logo markOnly />
        Loading…
      </div>
    )
  }
  return panels.map((entry) => (
    <OpenChat
      key={entry.id}
      {...looks}
      workspace={workspace}
      entry={entry}
      panelActive={entry.id === activePanelId && !isCovered}
      rail={entry.id === activePanelId ? rail : null}
      projectId={activeId}
      projectName={activeName}
      firstRun={firstRun}
      placeKey={placeKey}
      placeName={placeName}
      formerPlaceKeys={formerPlaceKeys}
      connStatus={studio.connStatus}
      readiness={studio.readiness}
      availableModels={studio.availableModels}
      defaultModel={studio.defaultModel}
      studioPlayActive={studio.studioPlayActive}
    />
  ))
}

type Reports = Extract<keyof ChatPanelProps, `on${string}`>

interface OpenChatProps extends Omit<ChatPanelProps, 'chatId' | 'panelId' | 'isLeaving' | Reports> {
  workspace: Workspace
  entry: ChatPanelEntry
}

const OpenChat = memo(({ workspace, entry: { id, chatId, isLeaving = false }, ...facts }: OpenChatProps) => {
  const reports = useMemo(() => reportsOf(workspace, id), [workspace, id])
  return (
    <div className={styles.chat} hidden={!facts.panelActive}>
      <ChatPanel {...facts} {...reports} panelId={id} chatId={chatId} isLeaving={isLeaving} />
    </div>
  )
})

const reportsOf = ({ columns, ...workspace }: Workspace, panelId: string): Pick<ChatPanelProps, Reports> => ({
  onChatCreated: (chatId) => workspace.chatCreated(panelId, chatId),
  onChatUpdated: workspace.chatList.refreshSoon,
  onStatusChange: (status: PanelStatus) => workspace.panelReported(panelId, status),
  onBackgroundSend: () => workspace.newChatBeside(panelId),
  onOpenMemory: () => workspace.openMemory(),
  onOpenPlanRail: columns.showPlans,
  onOpenDelegate: columns.showSubagent,
  onPlansChange: columns.plansChanged,
})
