/*
 * Lays out the sidebar: the entry buttons, the projects with their chats, the footer, and the
 * menus and dialogs that belong to the list. Data comes in through the props and requests go out
 * through the actions, whose effect shows when new props arrive. Kept here is what concerns only
 * the view, such as the row being renamed and the name typed for a new project, while hooks hold
 * the open projects and the seen errors. A rename chosen in a menu sets an id that is handed to
 * the sections; a deletion passes through a dialog first.
 */
import { type ReactNode, useCallback, useEffect, useRef, useState } from 'react'
import { type ChatGroup, type PlaceLink, UNCONNECTED_ID } from '../../../shared/chats.ts'
import { useWhatsNew } from '../../account/whats-new.ts'
import { IconChat, IconFolderPlus, IconScrollText, IconSearch, IconSquarePen } from '../../base/icons.tsx'
import { bindingHint, type Keybindings } from '../../base/keybindings.ts'
import { useFocusAfterDialog } from '../../chat/composer/focus.ts'
import { createDeleteDialog, DeleteDialog } from '../../controls/dialog.tsx'
import { EmptyState } from '../../controls/empty-state.tsx'
import { KeyHint } from '../../controls/key-cap.tsx'
import { Skeleton, SkeletonStack } from '../../controls/skeleton.tsx'
import { Spoken } from '../../controls/spoken.tsx'
import { ChatMenu } from './chat-menu.tsx'
import { defaultNewProjectName, deletedProjectText, showsDraftRow, withDraftGroup } from './chat-rows.ts'
import { chatStatus } from './chat-status.ts'
import { useListFocus } from './list-focus.ts'
import { NewProjectDialog } from './new-project-dialog.tsx'
import { ProjectMenu } from './project-menu.tsx'
import { ProjectSection } from './project-section.tsx'
import styles from './sidebar.module.css'
import type { SidebarActions } from './sidebar-actions.ts'
import { SettingsMenu } from './sidebar-footer.tsx'
import { useOpenProjects, useSeenErrors } from './sidebar-state.ts'

export interface SidebarProps {
  /** In the order in which they are shown. */
  groups: readonly ChatGroup[]
  /**
   * While true, no start project is opened and the empty state is held back. Skeletons show only
   * if there are no groups either.
   */
  loading: boolean
  /**
   * If no group holds this chat, activeProjectId decides which project starts open.
   */
  activeChatId: string | null
  /** A new chat is on screen. */
  draftActive: boolean
  busyChatIds: ReadonlySet<string>
  /**
   * Goes into the status of each chat together with the busy ones and the errors already seen.
   */
  needsInputChatIds: ReadonlySet<string>
  /** Asks to open a project; honoured once. */
  expandProject: { projectId: string; nonce: number } | null
  /** Out of sight, but as it was when it comes back. */
  collapsed: boolean
  /** Lies over the chat, in a window that has no room for both. */
  floats?: boolean
  /** Null for the chats of no project. */
  activeProjectId: string | null
  /**
   * Used here only for the suggested name of a new project.
   */
  connectedPlace: PlaceLink | null
  /** The connected place while no project holds it. */
  unlinkedPlace: PlaceLink | null
  keybindings: Keybindings
  /** The release notes are on screen. */
  whatsNewActive?: boolean
  actions: SidebarActions
}

/**
 * One dialog for both menus: each fills it with its own text and operation, and the DeleteDialog
 * below shows it. It belongs to the module, not to a mounted sidebar.
 */
const deleteDialog = createDeleteDialog()
/**
 * The widths also serve as keys of the bars, so none may occur twice.
 */
const SKELETON_WIDTHS = ['78%', '62%', '70%', '54%']

/**
 * Collapsing hides the aside but keeps the component mounted, so open projects or a rename under
 * way are still there afterwards. The menus and dialogs stand beside the aside, where its hidden
 * attribute does not reach them.
 */
export function Sidebar({
  groups,
  loading,
  activeChatId,
  draftActive,
  busyChatIds,
  needsInputChatIds,
  expandProject,
  collapsed,
  floats = false,
  activeProjectId,
  connectedPlace,
  unlinkedPlace,
  keybindings,
  whatsNewActive = false,
  actions,
}: SidebarProps) {
  // The chats of no project have an id of their own, so a draft without a project can be matched
  // to a section like any other.
  const draftProjectId = activeProjectId ?? UNCONNECTED_ID
  const hasDraftRow = showsDraftRow({ groups, activeChatId, draftActive, loading })
  // The draft's project may have no group yet, for example while groups is empty, and its row
  // needs a section to stand in.
  const shownGroups = hasDraftRow ? withDraftGroup(groups, draftProjectId) : groups
  // An empty list of places still makes a project; only a group without the field is none, and the
  // menus do not get it.
  const projects = groups.filter(({ places }) => places !== undefined)
  // Undefined for a draft, and for a chat that no group holds.
  const activeGroup = groups.find(({ chats }) => chats.some(({ id }) => id === activeChatId))

  // The draft's project is passed only while its row shows. It turns null in between, so a later
  // draft in the same project opens that project again even if the user had closed it.
  const { openIds, toggle } = useOpenProjects({
    loading,
    startProjectId: activeGroup?.projectId ?? activeProjectId,
    draftProjectId: hasDraftRow ? draftProjectId : null,
    expandProject,
  })
  const seenErrors = useSeenErrors(activeGroup?.chats.find(({ id }) => id === activeChatId))
  /** A chat or a project. */
  const [renamingId, setRenamingId] = useState<string>()
  const endRename = useCallback(() => setRenamingId(undefined), [])
  // Held here and not in the dialog, so that opening it can fill in a suggestion.
  const [newProjectName, setNewProjectName] = useState('')
  const [isNamingProject, setIsNamingProject] = useState(false)

  const { unread } = useWhatsNew()

  // Serves the arrow keys, the scrolling to the active row and the search for the rename field.
  const list = useRef<HTMLDivElement>(null)
  const listFocus = useListFocus(list)
  const firstProjectId = shownGroups[0]?.projectId
  // The project in use moves to the top, and its chat with it.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only then; afterwards the user may scroll away
  useEffect(() => {
    // With nearest, a row already in view causes no scrolling.
    list.current?.querySelector('[data-active]')?.scrollIntoView({ block: 'nearest' })
  }, [activeChatId, firstProjectId])
  // A function, because the field does not exist until a menu has set renamingId. The first input
  // found will do, as one id is renamed at a time.
  const renameField = () => list.current?.querySelector('input')

  // The row from which a deletion was started is gone afterwards, so the focus goes to the composer.
  const afterDeletion = useFocusAfterDialog()
  // Only fills the dialog; remove runs when the user confirms, and not on cancelling.
  const askToDelete = (title: string, description: string, remove: () => void) =>
    deleteDialog.set({
      title,
      description,
      onDelete() {
        // Called for a confirmed deletion alone, since after cancelling the row is still there and
        // takes the focus back.
        afterDeletion.goOn()
        remove()
      },
    })

  const openNewProject = () => {
    // Set at each opening, so text from a cancelled dialog does not return and the suggestion fits
    // the place connected now.
    setNewProjectName(defaultNewProjectName(connectedPlace?.name))
    setIsNamingProject(true)
  }

  return (
    <>
      <aside className={styles.sidebar} aria-label="Sidebar" hidden={collapsed} data-floats={floats}>
        <nav className={styles.entries} aria-label="Chats">
          <Entry
            icon={<IconSearch className={styles.icon} />}
            hint={bindingHint(keybindings.commandPalette)}
            onClick={actions.onOpenSearch}
          >
            Search<Spoken> chats</Spoken>
          </Entry>
          <Entry
            icon={<IconSquarePen className={styles.icon} />}
            hint={bindingHint(keybindings.newChat)}
            onClick={actions.onNewChat}
          >
            New chat
          </Entry>
          <Entry icon={<IconFolderPlus className={styles.icon} />} onClick={openNewProject}>
            New project
          </Entry>
          <Entry
            icon={<IconScrollText className={styles.icon} />}
            isCurrent={whatsNewActive}
            onClick={actions.onOpenWhatsNew}
          >
            What's new
            {unread > 0 && <span className={styles.unread} role="img" aria-label={`${unread} new`} />}
          </Entry>
        </nav>
        <div ref={list} className={styles.list} {...listFocus}>
          {loading && groups.length === 0 && (
            <SkeletonStack className={styles.loading}>
              {SKELETON_WIDTHS.map((width) => (
                <Skeleton key={width} width={width} height={14} radius={6} label="Loading chats" />
              ))}
            </SkeletonStack>
          )}
          {!loading && shownGroups.length === 0 && (
            <EmptyState
              icon={<IconChat size={20} />}
              title="No chats yet"
              detail="Your projects and chats will show up here."
            />
          )}
          {shownGroups.map((group) => (
            <ProjectSection
              key={group.projectId}
              group={group}
              isOpen={openIds.has(group.projectId)}
              isCurrent={group === activeGroup || group.projectId === draftProjectId}
              hasDraft={hasDraftRow && group.projectId === draftProjectId}
              activeChatId={activeChatId}
              statusOf={(chat) => chatStatus(chat, busyChatIds, needsInputChatIds, seenErrors)}
              renamingId={renamingId}
              onRenameEnd={endRename}
              onToggle={() => toggle(group.projectId)}
              actions={actions}
            />
          ))}
        </div>
        {!collapsed && <SettingsMenu />}
      </aside>

      <ChatMenu
        projects={projects}
        nextFocus={renameField}
        onRename={setRenamingId}
        onMove={actions.onMoveChat}
        onExport={actions.onExportChat}
        onExportMarkdown={actions.onExportChatMarkdown}
        onDelete={({ id, title }) =>
          askToDelete('Delete chat?', `“${title}” will be removed. This can’t be undone.`, () =>
            actions.onDeleteChat(id),
          )
        }
      />
      <ProjectMenu
        projects={projects}
        unlinkedPlace={unlinkedPlace}
        nextFocus={renameField}
        onRename={setRenamingId}
        onOpenMemory={actions.onOpenMemory}
        onMerge={actions.onMergeProject}
        onLinkPlace={actions.onLinkPlace}
        onUnlinkPlace={actions.onUnlinkPlace}
        onDelete={({ projectId, projectName, chats }) =>
          askToDelete('Delete project?', deletedProjectText(projectName, chats.length), () =>
            actions.onDeleteProject(projectId),
          )
        }
      />
      <DeleteDialog dialog={deleteDialog} finalFocus={afterDeletion.finalFocus} />
      <NewProjectDialog
        open={isNamingProject}
        name={newProjectName}
        onNameChange={setNewProjectName}
        onCreate={actions.onCreateProject}
        onClose={() => setIsNamingProject(false)}
      />
    </>
  )
}

interface EntryProps {
  icon: ReactNode
  /**
   * Without one, no key cap is drawn.
   */
  hint?: string
  isCurrent?: boolean
  onClick: () => void
  children: ReactNode
}

/**
 * For an entry that is not current the attribute is undefined, and React then leaves it out.
 */
const Entry = ({ icon, hint, isCurrent, onClick, children }: EntryProps) => (
  <button type="button" className={styles.entry} aria-current={isCurrent ? 'page' : undefined} onClick={onClick}>
    {icon}
    <span className={styles.name}>{children}</span>
    {hint && (
      <span className={styles.hint}>
        <KeyHint hint={hint} />
      </span>
    )}
  </button>
)
