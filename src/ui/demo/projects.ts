import { type ChatRecord, type ProjectRecord, UNCONNECTED_ID, UNCONNECTED_NAME } from '../../shared/chats.ts'
import { isPlaceKey } from '../../shared/place-keys.ts'
import type { Family, PageHandlers } from './page-wire.ts'

interface ProjectsOptions {
  known?: readonly ProjectRecord[]
  chats: ReadonlyMap<string, ChatRecord>
  /** Sets these fields on every matching chat. */
  updateChats(matches: (chat: ChatRecord) => boolean, fields: Partial<ChatRecord>): void
}

/** The projects of demo mode, in memory. */
export function createProjects({ known = [], chats, updateChats }: ProjectsOptions) {
  let mockProjects = [...known]
  let mockProjectSeq = 0

  const find = (id: string) => mockProjects.find((project) => project.id === id)

  function update(id: string, edit: (project: ProjectRecord) => ProjectRecord): ProjectRecord | undefined {
    mockProjects = mockProjects.map((project) => (project.id === id ? edit(project) : project))
    return find(id)
  }

  /** A place belongs to one project at most. */
  function freePlace(key: string) {
    mockProjects = mockProjects.map((project) => ({
      ...project,
      places: project.places.filter((place) => place.key !== key),
    }))
  }

  function add(name: string, places: ProjectRecord['places']): ProjectRecord {
    mockProjectSeq += 1
    const createdAt = Date.now()
    const project = { id: `proj-${mockProjectSeq}`, name, places, createdAt, updatedAt: createdAt }
    mockProjects = [...mockProjects, project]
    return project
  }

  /** Creates a project for every project id that only chats have, such as the place key of a seeded chat. */
  function migrateMockProjects() {
    for (const { id: chatId } of [...chats.values()]) {
      const { projectId: oldId, projectName: name } = chats.get(chatId) as ChatRecord
      if (oldId === UNCONNECTED_ID || find(oldId)) continue
      const placeKey = isPlaceKey(oldId) ? oldId : undefined
      const project = add(name, placeKey ? [{ key: placeKey, name }] : [])
      updateChats((chat) => chat.projectId === oldId, { projectId: project.id, projectName: name, placeKey })
    }
  }

  const handlers: PageHandlers<Family<'project'>> = {
    'project:list'() {
      migrateMockProjects()
      return mockProjects
    },
    'project:create'({ name, place }) {
      if (place) freePlace(place.key)
      return add(name.trim() || 'New project', place ? [place] : [])
    },
    'project:rename'({ projectId, name }) {
      const projectName = name.trim()
      if (!projectName || !find(projectId)) return find(projectId)
      updateChats((chat) => chat.projectId === projectId, { projectName })
      return update(projectId, (project) => ({ ...project, name: projectName }))
    },
    'project:delete'({ projectId }) {
      if (!find(projectId)) return false
      mockProjects = mockProjects.filter(({ id }) => id !== projectId)
      updateChats((chat) => chat.projectId === projectId, { projectId: UNCONNECTED_ID, projectName: UNCONNECTED_NAME })
      return true
    },
    'project:merge'({ fromProjectId, toProjectId }) {
      const source = find(fromProjectId)
      const target = find(toProjectId)
      if (!source || !target || source === target) return target
      const gained = source.places.filter(({ key }) => !target.places.some((place) => place.key === key))
      mockProjects = mockProjects.filter((project) => project !== source)
      updateChats((chat) => chat.projectId === source.id, { projectId: target.id, projectName: target.name })
      return update(target.id, (project) => ({ ...project, places: [...project.places, ...gained] }))
    },
    'project:linkPlace'({ projectId, place }) {
      if (!find(projectId)) return undefined
      freePlace(place.key)
      return update(projectId, (project) => ({ ...project, places: [...project.places, place] }))
    },
    'project:unlinkPlace': ({ projectId, key }) =>
      update(projectId, (project) => ({ ...project, places: project.places.filter((place) => place.key !== key) })),
    'project:resolvePlace'({ key, name = 'My project', autoCreateIfNone }) {
      migrateMockProjects()
      const project = mockProjects.find(({ places }) => places.some((place) => place.key === key))
      if (project || !autoCreateIfNone || mockProjects.length > 0) return { project: project ?? null, created: false }
      return { project: add(name, [{ key, name }]), created: true }
    },
  }

  return { handlers, migrateMockProjects, find, list: () => mockProjects }
}
