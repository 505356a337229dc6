export type MemoryType = 'project' | 'preference' | 'gotcha' | 'skill' | 'handoff' | 'issues'
export type MemoryScope = 'place' | 'global'

/** One topic of what the agent remembers. */
export interface MemoryEntry {
  name: string
  type: MemoryType
  description: string
  body: string
  updatedAt: number
}

export interface MemoryWriteInput {
  name: string
  type?: MemoryType
  description?: string
  body: string
  mode?: 'append' | 'replace'
}

export interface MemoryListing {
  place: MemoryEntry[]
  global: MemoryEntry[]
}
