/** The operations of the sidebar's buttons. A change shows with the next list. The functions stay the same. */
export interface SidebarActions {
  onSelectChat: (chatId: string) => void
  onNewChat: () => void
  onOpenSearch: () => void
  onOpenWhatsNew: () => void
  onOpenMemory: (projectId: string, projectName: string) => void
  onExportChat: (chatId: string) => void
  onExportChatMarkdown: (chatId: string) => void
  onRenameChat: (chatId: string, title: string) => void
  onDeleteChat: (chatId: string) => void
  onMoveChat: (chatId: string, projectId: string, projectName: string) => void
  onCreateProject: (name: string) => void
  onRenameProject: (projectId: string, name: string) => void
  onDeleteProject: (projectId: string) => void
  onMergeProject: (fromProjectId: string, toProjectId: string) => void
  onLinkPlace: (projectId: string) => void
  onUnlinkPlace: (projectId: string, placeKey: string) => void
  onNewChatInProject: (projectId: string, projectName: string) => void
}
