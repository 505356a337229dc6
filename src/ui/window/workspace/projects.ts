import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import { type PlaceLink, type ProjectRecord, UNCONNECTED_ID, UNCONNECTED_NAME } from '../../../shared/chats.ts'
import { isPlaceKey } from '../../../shared/place-keys.ts'
import { ipcTry } from '../../base/ipc-retry.ts'
import { NO_PLACE_NAME } from '../../base/names.ts'
import { readPlainPref, writePref } from '../../base/prefs.ts'
import { sameItems } from '../../base/same-items.ts'
import { createStore } from '../../base/store.ts'
import type { ChatList } from './chat-list.ts'
import { earlierPlaceKeys, isSamePlace } from './place-keys.ts'

export interface ProjectsState {
  /** New chats are filed here. */
  activeId: string
  activeName: string
  /** The place that is open in Studio. */
  placeKey: string | null
  placeName: string
  /** The keys that the open place had before it was published. */
  formerPlaceKeys: readonly string[]
  /** The open place while no project holds it. */
  unlinkedPlace: PlaceLink | null
  /** Asks the sidebar to open a project; the nonce makes each request a new one. */
  expandProject: { projectId: string; nonce: number } | null
}

export const createProjectsStore = () =>
  createStore<ProjectsState>({
    activeId: readPlainPref<string>('activeProjectId', UNCONNECTED_ID),
    activeName: readPlainPref<string>('activeProjectName', UNCONNECTED_NAME),
    placeKey: null,
    placeName: NO_PLACE_NAME,
    formerPlaceKeys: [],
    unlinkedPlace: null,
    expandProject: null,
  })

interface ProjectsOptions {
  bridge: Tesselyn
  store: ReturnType<typeof createProjectsStore>
  chatList: ChatList
  startNewChat: () => void
}

/** Projects and the place that is open in Studio, which belongs to one of them or to none. */
export function createProjects({ bridge, store, chatList, startNewChat }: ProjectsOptions) {
  const set = (changes: Partial<ProjectsState>) => store.set({ ...store.get(), ...changes })

  function makeActive(id: string, name: string) {
    writePref('activeProjectId', id)
    writePref('activeProjectName', name)
    set({ activeId: id, activeName: name })
  }

  /** When the active project is gone, the one that was used last takes its place. */
  async function settleActive() {
    const projects: ProjectRecord[] = await ipcTry(() => bridge.projects.list(), [])
    if (projects.some(({ id }) => id === store.get().activeId)) return
    const [latest] = projects.toSorted((a, b) => b.updatedAt - a.updatedAt)
    if (latest) makeActive(latest.id, latest.name)
  }

  /** Changes something and shows it; undefined when that failed. */
  async function act<Result>(operation: () => Promise<Result>): Promise<Result | undefined> {
    try {
      const result = await operation()
      await chatList.refresh()
      return result
    } catch (cause) {
      console.warn('[app] project action failed', cause)
      return undefined
    }
  }

  return {
    store,
    makeActive,
    settleActive,

    /** Studio has told which place is open in which of its windows. */
    async resolvePlace(projectKey: string | null, label: string | null, studioWindowId: string | null) {
      const key = projectKey?.trim()
      if (!key) return
      const name = label?.trim()
      const previous = { key: store.get().placeKey, name: store.get().placeName }
      const windowId = studioWindowId?.trim() ?? ''
      const earlierKeys = earlierPlaceKeys(key, windowId, previous)
      // The name of a new place comes later; until then it must not go by that of the last one.
      const nameSoFar = isSamePlace(key, windowId, previous.key) ? previous.name : NO_PLACE_NAME
      const fromKeys = earlierKeys.filter(isPlaceKey)
      // The same list as long as nothing has changed, so that no chat is drawn anew.
      const formerPlaceKeys = sameItems(fromKeys, store.get().formerPlaceKeys) ? store.get().formerPlaceKeys : fromKeys
      set({ placeKey: key, placeName: name || nameSoFar, formerPlaceKeys })

      const isNews = key !== previous.key || name !== previous.name
      if (name && isNews && earlierKeys.length > 0) {
        bridge
          .rekeyProjectNotes(earlierKeys, key)
          .catch((cause) => console.warn('[app] place notes rekey failed', cause))
      }
      const ask = { key, name, fromKeys, autoCreateIfNone: false }
      const answer = await ipcTry(() => bridge.projects.resolvePlace(ask), undefined)
      // Meanwhile another place may be open.
      if (store.get().placeKey === key) {
        set({ unlinkedPlace: answer && !answer.project && name ? { key, name } : null })
      }
      await chatList.refresh()
    },

    async create(name: string) {
      const project = await act(async () => {
        const created = await bridge.projects.create({ name })
        // The list is read after this, and begins with the active project.
        makeActive(created.id, created.name)
        return created
      })
      if (!project) return
      set({ expandProject: { projectId: project.id, nonce: Date.now() } })
      startNewChat()
    },
    async rename(projectId: string, name: string) {
      const project = await act(() => bridge.projects.rename(projectId, name))
      if (project && projectId === store.get().activeId) makeActive(projectId, project.name)
    },
    async remove(projectId: string) {
      const isRemoved = await act(() => bridge.projects.remove(projectId))
      if (!isRemoved || projectId !== store.get().activeId) return
      makeActive(UNCONNECTED_ID, UNCONNECTED_NAME)
      await settleActive()
      await chatList.refresh()
    },
    async merge(fromProjectId: string, toProjectId: string) {
      await act(async () => {
        const target = await bridge.projects.merge(fromProjectId, toProjectId)
        if (target && fromProjectId === store.get().activeId) makeActive(target.id, target.name)
      })
    },
    async linkPlace(projectId: string) {
      const place = store.get().unlinkedPlace
      if (place && (await act(() => bridge.projects.linkPlace(projectId, place)))) set({ unlinkedPlace: null })
    },
    async unlinkPlace(projectId: string, key: string) {
      const project = await act(() => bridge.projects.unlinkPlace(projectId, key))
      const { placeKey, placeName } = store.get()
      if (project && key === placeKey) set({ unlinkedPlace: { key, name: placeName } })
    },
    moveChat: (chatId: string, projectId: string, projectName: string) =>
      act(() => bridge.projects.moveChat({ chatId, projectId, projectName })),
    startChatIn(projectId: string, projectName: string) {
      makeActive(projectId, projectName)
      startNewChat()
    },
  }
}
