/*
 * Fills the menu of a chat row with the choices for one chat, which `RowMenu` hands to the render
 * function for the shared `chatMenu` handle. Nothing is changed here: each choice calls back to
 * the parent with the chat's id, or with the whole chat for a deletion.
 */
import { EXPORT_PUBLIC_KEY } from '../../../shared/build-settings.ts'
import type { ChatGroup, ChatSummary } from '../../../shared/chats.ts'
import { IconEdit, IconExport, IconExportEncrypted, IconFolder, IconTrash } from '../../base/icons.tsx'
import { MenuItem, MenuSeparator, RowMenu, Submenu } from '../../controls/menu.tsx'
import { chatMenu } from './chat-row.tsx'

interface ChatMenuProps {
  /** The field in which a new name is typed. */
  nextFocus: () => HTMLElement | null | undefined
  projects: readonly ChatGroup[]
  onRename: (chatId: string) => void
  /**
   * Gets the project the chat goes to, not the one it is in.
   */
  onMove: (chatId: string, projectId: string, projectName: string) => void
  /**
   * Can be called only in a build with a truthy `EXPORT_PUBLIC_KEY`, since its item is not
   * rendered otherwise.
   */
  onExport: (chatId: string) => void
  onExportMarkdown: (chatId: string) => void
  onDelete: (chat: ChatSummary) => void
}

export const ChatMenu = ({
  projects,
  nextFocus,
  onRename,
  onMove,
  onExport,
  onExportMarkdown,
  onDelete,
}: ChatMenuProps) => (
  <RowMenu menu={chatMenu} nextFocus={nextFocus}>
    {(chat) => {
      // The chat's own project is no target. With projects a and b and a chat in a, only b is
      // offered; with a alone the submenu is left out.
      const others = projects.filter(({ projectId }) => projectId !== chat.projectId)
      return (
        <>
          <MenuItem icon={<IconEdit />} onClick={() => onRename(chat.id)}>
            Rename
          </MenuItem>
          <MenuItem icon={<IconExport />} onClick={() => onExportMarkdown(chat.id)}>
            Export as Markdown
          </MenuItem>
          {EXPORT_PUBLIC_KEY && (
            <MenuItem icon={<IconExportEncrypted />} onClick={() => onExport(chat.id)}>
              Export for support
            </MenuItem>
          )}
          {others.length > 0 && (
            <Submenu icon={<IconFolder />} label="Move to project">
              {others.map(({ projectId, projectName }) => (
                <MenuItem key={projectId} onClick={() => onMove(chat.id, projectId, projectName)}>
                  {projectName}
                </MenuItem>
              ))}
            </Submenu>
          )}
          <MenuSeparator />
          <MenuItem icon={<IconTrash />} danger onClick={() => onDelete(chat)}>
            Delete
          </MenuItem>
        </>
      )
    }}
  </RowMenu>
)
