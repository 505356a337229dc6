import { randomUUID } from 'node:crypto'
import type { PlaceLink, ProjectRecord, ResolvePlaceRequest } from '../../shared/chats.ts'
import { isRecord } from '../../shared/outside-data.ts'
import { isPlaceKey } from '../../shared/place-keys.ts'
import { cutHead, oneLine } from '../../shared/text.ts'
import type { StoreFolder } from '../stores/json-store.ts'
import { createListStore } from '../stores/list-store.ts'

const NAME_MAX = 80
const FIRST_PROJECT_NAME = 'My project'

interface ProjectStoreOptions extends StoreFolder {
  now?: () => number
}

/** The user's projects and the Studio places that each is about. A place belongs to one project at most. */
export function createProjectStore({ dataFolder, onHeld, now = Date.now }: ProjectStoreOptions) {
  const store = createListStore<ProjectRecord>({
    dataFolder,
    fileName: 'projects.json',
    field: 'projects',
    readItem: readProject,
    joinMs: 200,
    onHeld,
    log: {
      unread: '[projectStore] read failed, starting empty:',
      unwritten: '[projectStore] write failed:',
    },
  })

  return {
    list: store.load,
    flush: store.flush,
    get: store.get,
    delete: store.delete,

    async findByPlace(key: string): Promise<ProjectRecord | undefined> {
      return (await store.load()).find((project) => linkTo(project, key))
    },

    addMany: (added: ProjectRecord[]) =>
      store.change((projects, save) => {
        if (added.length > 0) save([...projects, ...added])
      }),

    create: ({ name, place }: { name: string; place?: PlaceLink }) =>
      store.change((projects, save) => {
        const link = place && isPlaceKey(place.key) ? { key: place.key, name: place.name } : undefined
        const project = newProject(cleanName(name) || cleanName(link?.name ?? '') || 'New project', now(), link)
        save([...projects.map((other) => (link ? withoutPlace(other, link.key) : other)), project])
        return project
      }),

    /** Makes a first project when there is none. */
    ensureDefault: () =>
      store.change((projects, save) => {
        if (projects.length === 0) save([newProject(FIRST_PROJECT_NAME, now())])
      }),

    rename: (id: string, name: string) =>
      store.changeOne(id, (project) => {
        const cleaned = cleanName(name)
        return cleaned ? { ...project, name: cleaned, updatedAt: now() } : project
      }),

    linkPlace: (id: string, { key, name }: PlaceLink) =>
      store.change((projects, save) => {
        const project = projects.find((one) => one.id === id)
        if (!project || !isPlaceKey(key)) return undefined
        const places = [...withoutPlace(project, key).places, { key, name }]
        const next = { ...project, places, updatedAt: now() }
        save(projects.map((other) => (other === project ? next : withoutPlace(other, key))))
        return next
      }),

    unlinkPlace: (id: string, key: string) =>
      store.changeOne(id, (project) => ({ ...withoutPlace(project, key), updatedAt: now() })),

    /** Gives one project's places to another and drops it. */
    merge: (fromId: string, toId: string) =>
      store.change((projects, save) => {
        const source = projects.find(({ id }) => id === fromId)
        const target = projects.find(({ id }) => id === toId)
        if (!target || !source || source === target) return target
        const gained = source.places.filter(({ key }) => !linkTo(target, key))
        const next = { ...target, places: [...target.places, ...gained], updatedAt: now() }
        save(projects.filter((other) => other !== source).map((other) => (other === target ? next : other)))
        return next
      }),

    /** Which project the connected place belongs to. A place that got another key since is recognised by its old ones. */
    resolvePlace: ({ key, name = '', fromKeys = [], autoCreateIfNone = false }: ResolvePlaceRequest) =>
      store.change((projects, save) => {
        const label = cleanName(name)
        const oldKeys = new Set(fromKeys.filter((old) => old && old !== key))
        const isKnown = projects.some((project) => linkTo(project, key))
        const rekeyed = isKnown
          ? projects
          : projects.map((project) => rekeyPlace(project, oldKeys, { key, name: label }, now()))
        const owner = rekeyed.find((project) => linkTo(project, key))
        if (owner) {
          const project = label ? withPlaceName(owner, key, label) : owner
          const next = rekeyed.map((other) => (other === owner ? project : other))
          if (next.some((other, at) => other !== projects[at])) save(next)
          return { project, created: false }
        }
        if (!autoCreateIfNone || projects.length > 0 || !isPlaceKey(key)) return { project: null, created: false }
        const placeName = label || FIRST_PROJECT_NAME
        const project = newProject(placeName, now(), { key, name: placeName })
        save([project])
        return { project, created: true }
      }),
  }
}

export type ProjectStore = ReturnType<typeof createProjectStore>

export const cleanName = (name: string): string => cutHead(oneLine(name), NAME_MAX)

export const newProject = (name: string, createdAt: number, place?: PlaceLink): ProjectRecord => ({
  id: randomUUID(),
  name,
  places: place ? [place] : [],
  createdAt,
  updatedAt: createdAt,
})

const linkTo = ({ places }: ProjectRecord, key: string) => places.find((place) => place.key === key)

const withoutPlace = (project: ProjectRecord, key: string): ProjectRecord =>
  linkTo(project, key) ? { ...project, places: project.places.filter((place) => place.key !== key) } : project

function rekeyPlace(project: ProjectRecord, oldKeys: Set<string>, { key, name }: PlaceLink, updatedAt: number) {
  const old = project.places.find((place) => oldKeys.has(place.key))
  if (!old) return project
  const others = project.places.filter((place) => !oldKeys.has(place.key))
  return { ...project, places: [...others, { key, name: name || old.name }], updatedAt }
}

function withPlaceName(project: ProjectRecord, key: string, name: string): ProjectRecord {
  if (linkTo(project, key)?.name === name) return project
  return { ...project, places: project.places.map((place) => (place.key === key ? { key, name } : place)) }
}

function readProject(entry: unknown): ProjectRecord | undefined {
  if (!isRecord(entry)) return undefined
  const { id, name, places, createdAt, updatedAt } = entry
  if (typeof id !== 'string' || !id || typeof name !== 'string' || !name) return undefined
  return {
    id,
    name,
    places: Array.isArray(places) ? places.filter((place) => isRecord(place) && typeof place.key === 'string') : [],
    createdAt: Number(createdAt) || 0,
    updatedAt: Number(updatedAt) || 0,
  }
}
