/*
 * Draws one project of the sidebar as a heading that can be folded and renamed, with its chats
 * below. It keeps no state: whether it is open, current or being renamed comes from the parent,
 * and each action goes back through a callback. The options are a shared row menu, which the
 * heading opens for its own group.
 */
import { type ReactNode, useId } from 'react'
import type { ChatGroup } from '../../../shared/chats.ts'
import { IconButton } from '../../shell/controls/button.tsx'
import { createRowMenu, openAtPointer, RowMenuButton } from '../../shell/controls/menu.tsx'
import { REPEAT_DELAY_MS, Tooltip } from '../../shell/controls/tooltip.tsx'
import { IconChevron, IconFolder, IconPlus } from '../../shell/icons.tsx'
import { Renamable } from './renamable.tsx'
import styles from './sidebar.module.css'

/**
 * One menu for all projects. The pointer and the options button both open it with the group as its
 * row, so what it shows must come from that row.
 */
export const projectMenu = createRowMenu<ChatGroup>()

interface ProjectSectionProps {
  group: ChatGroup
  /**
   * Only sets `aria-expanded` here. The list is rendered with its children either way.
   */
  isOpen: boolean
  /** Holds the chat on screen, or the next new one. */
  isCurrent: boolean
  isRenaming: boolean
  onToggle: () => void
  onRename: (name: string) => void
  onRenameEnd: () => void
  onNewChat: () => void
  /** The rows of its chats. */
  children: ReactNode
}

/** A project with its chats. Only those of the project store can be changed: the others just gather stray chats. */
export function ProjectSection({
  group,
  isOpen,
  isCurrent,
  isRenaming,
  onToggle,
  onRename,
  onRenameEnd,
  onNewChat,
  children,
}: ProjectSectionProps) {
  // A group without `places` gets neither the options button nor the one for a new chat.
  const { projectName, places } = group
  // Ties the heading's `aria-controls` to the list. The id has to differ between the sections on
  // the page.
  const listId = useId()
  // `isCurrent || undefined` drops the attribute when false. Written as "false" it would still
  // match a selector that only asks for its presence.
  return (
    <section aria-label={projectName}>
      <h2
        className={`${styles.project} ${styles.near}`}
        data-current={isCurrent || undefined}
        onContextMenu={openAtPointer(projectMenu, group)}
      >
        <Renamable name={projectName} isRenaming={isRenaming} onRename={onRename} onEnd={onRenameEnd}>
          {(button) => (
            <>
              <Tooltip label={projectName} side="right" delayDuration={REPEAT_DELAY_MS}>
                <button
                  ref={button}
                  type="button"
                  className={styles.heading}
                  aria-expanded={isOpen}
                  aria-controls={listId}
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
                    onClick={onNewChat}
                  >
                    <IconPlus />
                  </IconButton>
                </span>
              )}
            </>
          )}
        </Renamable>
      </h2>
      <ul id={listId}>{children}</ul>
    </section>
  )
}
