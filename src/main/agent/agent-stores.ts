import { createMemoryService } from '../memory/memory-service.ts'
import { createProjectNotes } from '../memory/project-notes.ts'
import type { StoreFolder } from '../stores/json-store.ts'
import { createPermissionStore } from './control/permissions.ts'

/** What every run needs of the data folder. */
export function createAgentStores(folder: StoreFolder) {
  const permissions = createPermissionStore(folder)
  const memory = createMemoryService(folder)
  const notes = createProjectNotes(folder)
  return {
    permissions,
    memory,
    notes,
    load: () => Promise.all([permissions.load(), memory.load(), notes.load()]),
  }
}

export type AgentStores = ReturnType<typeof createAgentStores>
