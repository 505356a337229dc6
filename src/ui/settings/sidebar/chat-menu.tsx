/*
 * Draws the options menu of a chat: rename, move to another project, delete. `RowMenu` hands over
 * the chat the menu was opened for, and the items pass it on to the callbacks, so nothing is
 * changed here.
 */
import type { ChatGroup, ChatSummary } from '../../../shared/chats.ts'
import { MenuItem, type MenuPopupProps, MenuSeparator, RowMenu, Submenu } from '../../shell/controls/menu.tsx'
import { IconEdit, IconFolder, IconTrash } from '../../shell/icons.tsx'
import { chatMenu } from './chat-row.tsx'

interface ChatMenuProps extends Pick<MenuPopupProps, 'finalFocus'> {
  projects: readonly ChatGroup[]
  onRename: (chatId: string) => void
  /**
   * Gets the name of the target project along with its id.
   */
  onMove: (chatId: string, projectId: string, projectName: string) => void
  onDelete: (chat: ChatSummary) => void
}

export const ChatMenu = ({ projects, finalFocus, onRename, onMove, onDelete }: ChatMenuProps) => (
  <RowMenu menu={chatMenu} align="end" finalFocus={finalFocus}>
    {(chat) => {
      // A chat cannot be moved to where it already is. With its own project as the only one,
      // nothing is left and the submenu is not drawn.
      const others = projects.filter(({ projectId }) => projectId !== chat.projectId)
      return (
        <>
          <MenuItem icon={<IconEdit />} onClick={() => onRename(chat.id)}>
            Rename
          </MenuItem>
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
