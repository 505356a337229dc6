import { memo, useMemo } from 'react'
import { UNCONNECTED_ID } from '../../../shared/chats.ts'
import { useStore } from '../../base/store.ts'
import { focusComposer } from '../../chat/composer/focus.ts'
import { exportChat } from '../chat-export.ts'
import { Sidebar, type SidebarProps } from '../sidebar/sidebar.tsx'
import type { SidebarActions } from '../sidebar/sidebar-actions.ts'
import { activeChatOf, busyChats, waitingChats } from './panels.ts'
import type { Workspace } from './workspace.ts'

interface ChatSidebarProps extends Pick<SidebarProps, 'collapsed' | 'floats' | 'keybindings'> {
  workspace: Workspace
  onOpenSearch: () => void
}

/** The sidebar with the chats and projects of this window. */
export const ChatSidebar = memo(({ workspace, onOpenSearch, ...looks }: ChatSidebarProps) => {
  const panels = useStore(workspace.panels, (list) => list)
  const { groups, hasArrived } = useStore(workspace.chatList.store, (list) => list)
  const { activeId, placeKey, placeName, unlinkedPlace, expandProject } = useStore(
    workspace.projects.store,
    (state) => state,
  )
  const activeChatId = activeChatOf(panels)
  const whatsNewActive = useStore(workspace.whatsNewOpen, (isOpen) => isOpen)
  const actions = useMemo(() => actionsOf(workspace, onOpenSearch), [workspace, onOpenSearch])
  return (
    <Sidebar
      {...looks}
      groups={groups}
      loading={!hasArrived}
      activeChatId={whatsNewActive ? null : activeChatId}
      draftActive={activeChatId === null && !whatsNewActive}
      whatsNewActive={whatsNewActive}
      busyChatIds={busyChats(panels)}
      needsInputChatIds={waitingChats(panels)}
      expandProject={expandProject}
      activeProjectId={activeId === UNCONNECTED_ID ? null : activeId}
      connectedPlace={placeKey === null ? null : { key: placeKey, name: placeName }}
      unlinkedPlace={unlinkedPlace}
      actions={actions}
    />
  )
})

const actionsOf = ({ projects, ...workspace }: Workspace, onOpenSearch: () => void): SidebarActions => ({
  onSelectChat(chatId) {
    workspace.selectChat(chatId)
    // The chat may be on screen already, and then does not take the focus by itself.
    focusComposer()
  },
  onNewChat: workspace.newChat,
  onOpenSearch,
  onOpenWhatsNew() {
    workspace.whatsNewOpen.set(!workspace.whatsNewOpen.get())
    workspace.columns.floatSidebar(false)
  },
  onOpenMemory: (id, name) => workspace.openMemory({ id, name }),
  onExportChat: async (chatId) => workspace.exported.set(await exportChat(chatId, 'orvane-chat')),
  onExportChatMarkdown: async (chatId) => workspace.exported.set(await exportChat(chatId, 'md')),
  onRenameChat: workspace.renameChat,
  onDeleteChat: workspace.deleteChat,
  onMoveChat: projects.moveChat,
  onCreateProject: projects.create,
  onRenameProject: projects.rename,
  onDeleteProject: projects.remove,
  onMergeProject: projects.merge,
  onLinkPlace: projects.linkPlace,
  onUnlinkPlace: projects.unlinkPlace,
  onNewChatInProject: projects.startChatIn,
})
