/*
 * Connects one panel entry of the workspace to its chat panel. Plain facts pass straight through,
 * while what the panel reports goes back to the workspace under the panel's id.
 */
import { memo, useMemo } from 'react'
import { ChatPanel, type ChatPanelProps } from '../../chat/panel/chat-panel.tsx'
import type { ChatPanelEntry, PanelStatus } from './panels.ts'
import styles from './window.module.css'
import type { Workspace } from './workspace.ts'

/**
 * Filled in below from the entry and the workspace, so a caller cannot pass them.
 */
type OwnProps = 'chatId' | 'panelId' | 'onChatCreated' | 'onChatUpdated' | 'onStatusChange' | 'onBackgroundSend'

interface OpenChatProps extends Omit<ChatPanelProps, OwnProps> {
  entry: ChatPanelEntry
  workspace: Workspace
}

/** A chat's panel in its place. Out of sight it is not laid out, but lives on. */
export const OpenChat = memo(({ entry: { id, chatId }, workspace, ...facts }: OpenChatProps) => {
  const reports = useMemo(
    () => ({
      // This chatId is the one just created and hides the entry's own.
      onChatCreated: (chatId: string) => workspace.chatCreated(id, chatId),
      onChatUpdated: workspace.chatList.refreshSoon,
      onStatusChange: (status: PanelStatus) => workspace.panelReported(id, status),
      onBackgroundSend: () => workspace.newChatBeside(id),
    }),
    [workspace, id],
  )
  return (
    <div className={styles.chat} hidden={!facts.panelActive}>
      <ChatPanel {...facts} {...reports} panelId={id} chatId={chatId} />
    </div>
  )
})
