import { type ChatRecord, type ProjectRecord, UNCONNECTED_ID } from '../../shared/chats.ts'
import { isPlaceKey } from '../../shared/place-keys.ts'
import { cleanName, newProject } from './project-store.ts'

/**
 * Before there were projects, chats were filed under the key of their place or under a name. These rules turn such
 * buckets into projects.
 */

const PROJECT_ID = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/

/** The new project for every bucket that is no project yet, by the bucket's id. */
export function planLegacyMigration(
  chats: readonly ChatRecord[],
  projects: readonly ProjectRecord[],
  now: number,
): Map<string, ProjectRecord> {
  const known = new Set(['', UNCONNECTED_ID, ...projects.map(({ id }) => id)])
  const planned = new Map<string, ProjectRecord>()
  for (const { projectId, projectName } of chats) {
    if (known.has(projectId) || planned.has(projectId)) continue
    const isPlace = isPlaceKey(projectId)
    const name = cleanName(projectName) || (isPlace ? 'Untitled project' : cleanName(projectId))
    const project = newProject(name, now, isPlace ? { key: projectId, name } : undefined)
    // A project that is missing from its damaged file keeps its id, by which its memory is found.
    planned.set(projectId, PROJECT_ID.test(projectId) ? { ...project, id: projectId } : project)
  }
  return planned
}

/** Moves a chat from its bucket into the project made for it; the bucket's place stays the chat's place. */
export function intoPlannedProject(chat: ChatRecord, planned: Map<string, ProjectRecord>): ChatRecord {
  const project = planned.get(chat.projectId)
  if (!project) return chat
  const ownsPlace = !chat.placeKey && isPlaceKey(chat.projectId)
  return {
    ...chat,
    projectId: project.id,
    projectName: project.name,
    placeKey: ownsPlace ? chat.projectId : chat.placeKey,
    placeName: chat.placeName ?? (ownsPlace ? chat.projectName : undefined),
  }
}

/** Files a chat whose project is gone under the one that has its place, else under the only one of its name. */
export function withLivingProject(chat: ChatRecord, projects: readonly ProjectRecord[]): ChatRecord {
  if (chat.projectId === UNCONNECTED_ID || projects.some(({ id }) => id === chat.projectId)) return chat
  const project =
    projects.findLast(({ places }) => places.some(({ key }) => key === chat.placeKey)) ?? namesake(chat, projects)
  return project ? { ...chat, projectId: project.id, projectName: project.name } : chat
}

function namesake({ projectName, placeKey }: ChatRecord, projects: readonly ProjectRecord[]) {
  const named = projects.filter(({ name }) => name === projectName)
  const candidates = named.length > 1 && !placeKey ? named.filter(({ places }) => places.length === 0) : named
  return candidates.length === 1 ? candidates[0] : undefined
}
