import type { MemoryEntry } from '../../shared/memory.ts'
import { entriesOf, fieldsOf, isRecord, textOf } from '../../shared/outside-data.ts'
import { isMemoryType } from './memory-topics.ts'

/** Topics by their names. */
export type Topics = ReadonlyMap<string, MemoryEntry>

/** What is remembered of one project, or of a place that belongs to none. */
export interface PlaceMemoryBucket {
  entries: Topics
  /** Places whose own memory was taken over. */
  imported: readonly string[]
  /** Topics that an older version deleted here but not in the place. */
  deleted: readonly string[]
  /** The notes of older versions were taken over, or there was no need. */
  legacyMigrated: boolean
}

export interface Memory {
  global: Topics
  /** Buckets by the id of their project, or by the project key of a place without one. */
  places: ReadonlyMap<string, PlaceMemoryBucket>
}

export const EMPTY_BUCKET: PlaceMemoryBucket = { entries: new Map(), imported: [], deleted: [], legacyMigrated: false }

export const readMemory = (file: Record<string, unknown>): Memory => ({
  global: readTopics(file.global),
  places: new Map(entriesOf(file.places).map(([key, bucket]) => [key, readBucket(bucket)])),
})

export const writeMemory = ({ global, places }: Memory): string =>
  JSON.stringify({
    version: 1,
    global: Object.fromEntries(global),
    places: Object.fromEntries(
      [...places].map(([key, { entries, imported, deleted, legacyMigrated }]) => [
        key,
        {
          entries: Object.fromEntries(entries),
          imported: imported.length > 0 ? imported : undefined,
          deleted: deleted.length > 0 ? deleted : undefined,
          legacyMigrated: legacyMigrated || undefined,
        },
      ]),
    ),
  })

function readBucket(stored: unknown): PlaceMemoryBucket {
  const { entries, imported, deleted, legacyMigrated } = fieldsOf(stored)
  return {
    entries: readTopics(entries),
    imported: texts(imported),
    deleted: texts(deleted),
    legacyMigrated: legacyMigrated === true,
  }
}

/** 0 stands for unknown, also for a time beyond the range of `Date`, which throws when it is formatted. */
export const timeOf = (value: unknown): number =>
  typeof value === 'number' && value > 0 && value <= 8.64e15 ? value : 0

export function readTopic(name: string, entry: unknown): MemoryEntry | undefined {
  if (!isRecord(entry) || typeof entry.body !== 'string') return undefined
  const { type, description, body, updatedAt } = entry
  return {
    name,
    type: isMemoryType(type) ? type : 'project',
    description: textOf(description),
    body,
    updatedAt: timeOf(updatedAt),
  }
}

const readTopics = (stored: unknown): Topics =>
  new Map(
    entriesOf(stored).flatMap(([name, entry]) => {
      const topic = readTopic(name, entry)
      return topic ? [[name, topic]] : []
    }),
  )

const texts = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((text) => typeof text === 'string') : []
