/*
 * Renders one chat of a project as a list item, with its name, a mark for any status but idle, and
 * a menu button. `Renamable` wraps these and puts a text field in their place while `isRenaming`
 * is true.
 */
import { memo, useId } from 'react'
import type { ChatSummary } from '../../../shared/chats.ts'
import { createRowMenu, openAtPointer, RowMenuButton } from '../../controls/menu.tsx'
import { displayChatTitle } from './chat-rows.ts'
import type { ChatStatus } from './chat-status.ts'
import { Renamable } from './renamable.tsx'
import styles from './sidebar.module.css'
import { StatusMark } from './status-mark.tsx'

/**
 * Created once for the module, because the rows open it with their own chat and `ChatMenu` renders
 * the entries for that chat.
 */
export const chatMenu = createRowMenu<ChatSummary>()

interface ChatRowProps {
  chat: ChatSummary
  status: ChatStatus
  isActive: boolean
  isRenaming: boolean
  onSelect: (chatId: string) => void
  /**
   * The title arrives trimmed and is never blank, as `Renamable` drops blank ones.
   */
  onRename: (chatId: string, title: string) => void
  onRenameEnd: () => void
}

/**
 * `memo` skips a render only while every prop keeps its identity, so callbacks created anew on
 * each render of the parent would undo it.
 */
export const ChatRow = memo(({ chat, status, isActive, isRenaming, onSelect, onRename, onRenameEnd }: ChatRowProps) => {
  // Links the button to its status mark. An idle chat has no mark, so the reference is left out
  // too and never points at a missing element.
  const id = useId()
  return (
    <li
      className={`${styles.row} ${styles.near}`}
      data-active={isActive || undefined}
      onContextMenu={openAtPointer(chatMenu, chat)}
    >
      <Renamable
        name={chat.title}
        isRenaming={isRenaming}
        onRename={(title) => onRename(chat.id, title)}
        onEnd={onRenameEnd}
      >
        {(button) => (
          <>
            <button
              ref={button}
              type="button"
              className={styles.open}
              data-stop
              aria-current={isActive ? 'page' : undefined}
              aria-describedby={status === 'idle' ? undefined : id}
              onClick={() => onSelect(chat.id)}
            >
              <span className={styles.name}>{displayChatTitle(chat.title)}</span>
            </button>
            {status !== 'idle' && (
              <span className={styles.mark}>
                <StatusMark id={id} status={status} />
              </span>
            )}
            <span className={styles.tools}>
              <RowMenuButton menu={chatMenu} row={chat} label={`Chat options for ${chat.title}`} />
            </span>
          </>
        )}
      </Renamable>
    </li>
  )
})
