/*
 * Draws the chat navigation: a button for a new chat, then a section for each group with a button
 * for each chat. It keeps no state; the parent says which chat is active and is told of clicks.
 */
import type { ChatGroup } from '../../../shared/chats.ts'
import styles from './sidebar.module.css'

export interface SidebarProps {
  groups: ChatGroup[]
  /**
   * With null no row is marked, as `aria-current` is then left out of each.
   */
  activeChatId: string | null
  onSelectChat: (chatId: string) => void
  onNewChat: () => void
}

export const Sidebar = ({ groups, activeChatId, onSelectChat, onNewChat }: SidebarProps) => (
  <nav className={styles.sidebar} aria-label="Chats">
    <button type="button" className={styles.row} onClick={onNewChat}>
      New chat
    </button>
    {groups.map(({ projectId, projectName, chats }) => (
      <section key={projectId}>
        <h2 className={styles.head}>{projectName}</h2>
        {chats.map(({ id, title }) => (
          <button
            key={id}
            type="button"
            className={styles.row}
            aria-current={id === activeChatId || undefined}
            onClick={() => onSelectChat(id)}
          >
            {title}
          </button>
        ))}
      </section>
    ))}
  </nav>
)
