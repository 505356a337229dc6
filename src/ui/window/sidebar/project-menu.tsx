/*
 * Fills the menu of a project heading with the choices for the project that `RowMenu` hands to the
 * render function. The submenus for places and merging appear only when they have something to
 * offer. Each choice just calls back to the parent, which makes the change.
 */
import type { ChatGroup, PlaceLink } from '../../../shared/chats.ts'
import { IconBoxes, IconEdit, IconFolder, IconMemory, IconTrash } from '../../base/icons.tsx'
import { MenuItem, MenuSeparator, RowMenu, Submenu } from '../../controls/menu.tsx'
import { projectMenu } from './project-section.tsx'

interface ProjectMenuProps {
  /** The field in which a new name is typed. */
  nextFocus: () => HTMLElement | null | undefined
  /**
   * Includes the project the menu is for, which is why merging needs more than one: with two
   * projects a single target is left.
   */
  projects: readonly ChatGroup[]
  /**
   * Offered for linking in the menu of whichever project is opened; null leaves that entry out.
   */
  unlinkedPlace: PlaceLink | null
  onRename: (projectId: string) => void
  onOpenMemory: (projectId: string, projectName: string) => void
  /**
   * The project of the menu comes first and is the one merged into the chosen other.
   */
  onMerge: (fromProjectId: string, toProjectId: string) => void
  onLinkPlace: (projectId: string) => void
  /**
   * Needs the key of the place as well, since a project can have several.
   */
  onUnlinkPlace: (projectId: string, placeKey: string) => void
  /**
   * Gets the whole group, so the parent has its name and chats at hand.
   */
  onDelete: (project: ChatGroup) => void
}

export const ProjectMenu = ({
  projects,
  unlinkedPlace,
  nextFocus,
  onRename,
  onOpenMemory,
  onMerge,
  onLinkPlace,
  onUnlinkPlace,
  onDelete,
}: ProjectMenuProps) => (
  <RowMenu menu={projectMenu} nextFocus={nextFocus}>
    {(project) => {
      // A project without `places` counts as one with an empty list, so its Places submenu appears
      // only when there is an unlinked place to add.
      const { projectId, places = [] } = project
      return (
        <>
          <MenuItem icon={<IconEdit />} onClick={() => onRename(projectId)}>
            Rename
          </MenuItem>
          <MenuItem icon={<IconMemory />} onClick={() => onOpenMemory(projectId, project.projectName)}>
            Memory
          </MenuItem>
          {(unlinkedPlace || places.length > 0) && (
            <Submenu icon={<IconBoxes />} label="Places">
              {unlinkedPlace && <MenuItem onClick={() => onLinkPlace(projectId)}>Add {unlinkedPlace.name}</MenuItem>}
              {places.map(({ key, name }) => (
                <MenuItem key={key} onClick={() => onUnlinkPlace(projectId, key)}>
                  Unlink {name}
                </MenuItem>
              ))}
            </Submenu>
          )}
          {projects.length > 1 && (
            <Submenu icon={<IconFolder />} label="Merge into">
              {projects
                .filter((other) => other.projectId !== projectId)
                .map((other) => (
                  <MenuItem key={other.projectId} onClick={() => onMerge(projectId, other.projectId)}>
                    {other.projectName}
                  </MenuItem>
                ))}
            </Submenu>
          )}
          <MenuSeparator />
          <MenuItem icon={<IconTrash />} danger onClick={() => onDelete(project)}>
            Delete project
          </MenuItem>
        </>
      )
    }}
  </RowMenu>
)
