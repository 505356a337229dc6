import type { MemoryEntry, MemoryListing, MemoryScope, MemoryWriteInput } from '../../shared/memory.ts'
import { type Outcome, refuse } from '../../shared/outcome.ts'
import type { AgentSnapshot } from '../../shared/studio.ts'
import type { MemoryService, TopicChange } from './memory-service.ts'
import type { ProjectNotesStore } from './project-notes.ts'

/** A project as memory knows it: its bucket also takes in those of its places. */
interface MemoryProject {
  id: string
  placeKeys: string[]
}

/** The memory of the run's project and of the user. */
export interface MemoryBridge {
  read(scope: MemoryScope, name: string): Promise<MemoryEntry | undefined>
  names(scope: MemoryScope): Promise<string[]>
  write(scope: MemoryScope, input: MemoryWriteInput): Promise<Outcome<{ entry: MemoryEntry; created: boolean }>>
  remove(scope: MemoryScope, name: string): Promise<boolean>
}

export interface MemoryBucketsOptions {
  state: { snapshot?: Pick<AgentSnapshot, 'projectKey' | 'placeId'> }
  memory: MemoryService
  notes: ProjectNotesStore
  /** The project with this id, or the one that owns this place key. */
  memoryProjectFor(key: string): Promise<MemoryProject | undefined>
  chatProjectId(chatId: string): Promise<string | undefined>
}

/** Which bucket of memory belongs to a chat, a project or a place. */
export function createMemoryBuckets({ state, memory, notes, memoryProjectFor, chatProjectId }: MemoryBucketsOptions) {
  const findProject = (key: string) => memoryProjectFor(key).catch(() => undefined)

  /** Gathers what was kept under the project's places before they had a project. */
  async function memoryKey(key: string | null | undefined): Promise<string | null> {
    if (!key) return null
    const project = await findProject(key)
    if (!project) return key
    await memory.rekeyProject([key, ...project.placeKeys], project.id)
    return project.id
  }

  /** The key of the chat's project, also while another place is open. Without a project, by default the open place's. */
  async function runMemoryKey(chatId?: string, placeKey = state.snapshot?.projectKey): Promise<string | null> {
    const projectId = chatId && (await chatProjectId(chatId).catch(() => undefined))
    return memoryKey(projectId || placeKey)
  }

  return {
    runMemoryKey,

    /**
     * For the agent's tools. `onChange` hears of each change, with which it can be reverted. What a run notes belongs to
     * the place in its window, also once the user has opened another one.
     */
    memoryOf(
      { chatId, windowId }: { chatId?: string; windowId?: string | null },
      onChange: (change: TopicChange) => void = () => {},
    ): MemoryBridge {
      let placeKey = state.snapshot?.projectKey
      function currentKey() {
        // The place may have been published since.
        if (!windowId || state.snapshot?.placeId === windowId) placeKey = state.snapshot?.projectKey
        return runMemoryKey(chatId, placeKey)
      }
      return {
        read: async (scope, name) => memory.read(scope, await currentKey(), name),
        names: async (scope) => (await memory.list(scope, await currentKey())).map((entry) => entry.name),
        async write(scope, input) {
          const key = await currentKey()
          const before = await memory.read(scope, key, input.name)
          const written = await memory.write(scope, key, input)
          if (written.ok) onChange({ scope, key, name: input.name, before, after: written.entry })
          return written
        },
        async remove(scope, name) {
          const key = await currentKey()
          const before = await memory.read(scope, key, name)
          const existed = await memory.remove(scope, key, name)
          if (existed) onChange({ scope, key, name, before })
          return existed
        },
      }
    },

    /** The place may have joined a project since. */
    revert: async (change: TopicChange): Promise<void> =>
      memory.revert({ ...change, key: await memoryKey(change.key) }),

    /** Whether what the open place holds may go into this bucket. */
    mayImportPlace: async (bucket: string, placeKey: string): Promise<boolean> =>
      bucket === placeKey || (await findProject(bucket))?.placeKeys.includes(placeKey) === true,

    list: async (key: string): Promise<MemoryListing> => memory.snapshot(await memoryKey(key)),

    async write(key: string, scope: MemoryScope, input: MemoryWriteInput): Promise<Outcome> {
      const written = await memory.write(scope, await memoryKey(key), input)
      return written.ok ? { ok: true } : written
    },

    async remove(key: string, scope: MemoryScope, name: string): Promise<Outcome> {
      const existed = await memory.remove(scope, await memoryKey(key), name)
      return existed ? { ok: true } : refuse('Not found')
    },

    moveProject: (projectId: string, successors: string[]) => memory.moveBucket(projectId, successors),

    /** Returns how many things moved. */
    rekeyProject: async (fromKeys: string[], toKey: string): Promise<number> =>
      (await notes.rekeyProject(fromKeys, toKey)) + (await memory.rekeyProject(fromKeys, toKey)),
  }
}

export type MemoryBuckets = ReturnType<typeof createMemoryBuckets>
