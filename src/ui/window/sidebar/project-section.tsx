/*
 * Renders one project of the sidebar as a heading with a list below it. `visibleChats` sorts and
 * cuts the chats, a draft row goes above them and a link for more or fewer below, and a closed
 * section filters the result down to the active chat. The parent decides whether the section is
 * open and what is being renamed; only the number of extra chats is kept here. Selections and new
 * names leave through `actions`.
 */
import { useId, useState } from 'react'
import { type ChatGroup, type ChatSummary, NEW_CHAT_TITLE } from '../../../shared/chats.ts'
import { IconChevron, IconFolder, IconPlus } from '../../base/icons.tsx'
import { focusComposer } from '../../chat/composer/focus.ts'
import { IconButton } from '../../controls/button.tsx'
import { createRowMenu, openAtPointer, RowMenuButton } from '../../controls/menu.tsx'
import { REPEAT_DELAY_MS, Tooltip } from '../../controls/tooltip.tsx'
import { ChatRow } from './chat-row.tsx'
import { CHATS_VISIBLE_STEP, visibleChats } from './chat-rows.ts'
import type { ChatStatus } from './chat-status.ts'
import { Renamable } from './renamable.tsx'
import styles from './sidebar.module.css'
import type { SidebarActions } from './sidebar-actions.ts'

/**
 * Created once for the module, because the headings open it with their group and `ProjectMenu`
 * renders the entries for that group.
 */
export const projectMenu = createRowMenu<ChatGroup>()

interface ProjectSectionProps {
  group: ChatGroup
  isOpen: boolean
  /** Holds the chat on screen, or will hold the next new one. */
  isCurrent: boolean
  /** A new chat of this project is on screen. */
  hasDraft: boolean
  /**
   * With null no row is marked active, and a closed section lists no chats.
   */
  activeChatId: string | null
  statusOf: (chat: ChatSummary) => ChatStatus
  /** The chat or project whose name is being changed. */
  renamingId: string | undefined
  /**
   * Shared by the heading and the chat rows. It is also called when a renaming ends without a new
   * name.
   */
  onRenameEnd: () => void
  /**
   * The section only reports the click; it changes when the parent passes a new `isOpen`.
   */
  onToggle: () => void
  actions: SidebarActions
}

/** A project and, while it is open, its chats. Closed it still shows the chat on screen. */
export function ProjectSection({
  group,
  isOpen,
  isCurrent,
  hasDraft,
  activeChatId,
  statusOf,
  renamingId,
  onRenameEnd,
  onToggle,
  actions,
}: ProjectSectionProps) {
  // Chats asked for beyond the first 12. With 20 chats, two clicks take it from 0 to 5 to 10 and
  // the rows from 12 to 17 to 20; the next click sets it back to 0. Closing the project does not
  // reset it while the section stays mounted.
  const [extra, setExtra] = useState(0)
  // Worked out for a closed section too. The cut reaches at least to the active chat, so the
  // filter below finds it even when it is, say, the 15th and nothing extra was asked for.
  const { shown, link } = visibleChats(group.chats, extra, activeChatId)
  // Lets the heading name the list it opens through `aria-controls`. The list element is rendered
  // also while closed, so the id always has a target.
  const listId = useId()
  return (
    <section aria-label={group.projectName}>
      <ProjectHeading
        {...{ group, isOpen, isCurrent, listId, onToggle, onRenameEnd, actions }}
        isRenaming={group.projectId === renamingId}
      />
      <ul id={listId}>
        {isOpen && hasDraft && (
          <li className={styles.row} data-active>
            <button type="button" className={styles.open} aria-current="page" data-stop onClick={focusComposer}>
              <span className={styles.name}>{NEW_CHAT_TITLE}</span>
            </button>
          </li>
        )}
        {shown
          .filter(({ id }) => isOpen || id === activeChatId)
          .map((chat) => (
            <ChatRow
              key={chat.id}
              chat={chat}
              status={statusOf(chat)}
              isActive={chat.id === activeChatId}
              isRenaming={chat.id === renamingId}
              onSelect={actions.onSelectChat}
              onRename={actions.onRenameChat}
              onRenameEnd={onRenameEnd}
            />
          ))}
        {isOpen && link && (
          <li>
            <button
              type="button"
              className={styles.more}
              data-stop
              onClick={() => setExtra(link.shows === 'more' ? extra + CHATS_VISIBLE_STEP : 0)}
            >
              {link.label}
            </button>
          </li>
        )}
      </ul>
    </section>
  )
}

/**
 * Picks its props from those of the section, so a change of type there reaches the heading as
 * well.
 */
interface ProjectHeadingProps
  extends Pick<ProjectSectionProps, 'group' | 'isOpen' | 'isCurrent' | 'onToggle' | 'onRenameEnd' | 'actions'> {
  listId: string
  /**
   * Worked out by the section from `renamingId`, so the heading need not know that chats share
   * that id.
   */
  isRenaming: boolean
}

/** Only projects of the project store can be changed: the others just gather stray chats. */
function ProjectHeading({
  group,
  isOpen,
  isCurrent,
  listId,
  isRenaming,
  onToggle,
  onRenameEnd,
  actions,
}: ProjectHeadingProps) {
  // `places` also decides whether the heading has its two buttons: an empty list still shows them,
  // an absent one does not.
  const { projectId, projectName, places } = group
  return (
    <h2
      aria-label={projectName}
      className={`${styles.project} ${styles.near}`}
      data-current={isCurrent || undefined}
      onContextMenu={openAtPointer(projectMenu, group)}
    >
      <Renamable
        name={projectName}
        isRenaming={isRenaming}
        onRename={(name) => actions.onRenameProject(projectId, name)}
        onEnd={onRenameEnd}
      >
        {(button) => (
          <>
            <Tooltip label={projectName} side="right" delayDuration={REPEAT_DELAY_MS}>
              <button
                ref={button}
                type="button"
                className={styles.heading}
                aria-expanded={isOpen}
                aria-controls={listId}
                data-stop
                onClick={onToggle}
              >
                <IconFolder className={styles.icon} />
                <span className={styles.name}>{projectName}</span>
                <IconChevron size={12} className={styles.chevron} />
              </button>
            </Tooltip>
            {places && (
              <span className={styles.tools}>
                <RowMenuButton menu={projectMenu} row={group} label="Project options" />
                <IconButton
                  label="New chat in project"
                  spokenLabel={`New chat in ${projectName}`}
                  size="small"
                  onClick={() => actions.onNewChatInProject(projectId, projectName)}
                >
                  <IconPlus />
                </IconButton>
              </span>
            )}
          </>
        )}
      </Renamable>
    </h2>
  )
}
