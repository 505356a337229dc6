/*
 * Keeps topics in one JSON store: a global map, and a bucket for each project or place key. Reads
 * load the store and pick topics from it. Changes run inside `store.change`, build new maps from
 * the state they are given and hand the result to `save`, or return without it when there is
 * nothing to store. Stored maps are shared with readers and must not be edited in place.
 * `updatedAt` decides which topic wins a merge and, with the body, whether a change can still be
 * reverted.
 */
import { join } from 'node:path'
import type { MemoryEntry, MemoryListing, MemoryScope, MemoryWriteInput } from '../../shared/memory.ts'
import { errorMessage, type Outcome, refuse } from '../../shared/outcome.ts'
import { createJsonStore, type StoreFolder } from '../stores/json-store.ts'
import type { StudioLink } from '../studio/client.ts'
import { isPlayState } from '../studio/result.ts'
import { newestFirst, renderMemoryBlock } from './memory-block.ts'
import {
  EMPTY_BUCKET,
  type Memory,
  type PlaceMemoryBucket,
  readMemory,
  type Topics,
  writeMemory,
} from './memory-file.ts'
import { pullPlaceMemory, withImported } from './memory-import.ts'
import { MAX_ENTRIES_PER_SCOPE, validateMemoryWrite } from './memory-topics.ts'

/** The key of a bucket: a project's id, or the project key of a place without one. */
type BucketKey = string | null | undefined

export type MemoryWriteResult = Outcome<{ entry: MemoryEntry; created: boolean }>

/** One change of a topic: `before` is missing when the topic is new, and `after` when it was deleted. */
export interface TopicChange {
  scope: MemoryScope
  key: BucketKey
  name: string
  before?: MemoryEntry
  after?: MemoryEntry
}

export type MemoryImportResult =
  | { ok: true; pulled: number }
  | { ok: false; reason: 'unavailable' | 'play' }
  | { ok: false; reason: 'error'; error: string }

interface MemoryServiceOptions extends StoreFolder {
  now?: () => number
}

/** What the agent keeps from one chat to the next, by topic: for each project, and for the user everywhere. */
export function createMemoryService({ dataFolder, onHeld, now = Date.now }: MemoryServiceOptions) {
  const store = createJsonStore<Memory>({
    path: join(dataFolder, 'memory-store.json'),
    empty: { global: new Map(), places: new Map() },
    read: readMemory,
    write: writeMemory,
    joinMs: 300,
    onHeld,
    log: { unread: '[memory] failed to read store, starting empty:', unwritten: '[memory] write failed:' },
    now,
  })

  // Loads once, so both lists come from one state. A key without a bucket gives an empty place
  // list.
  async function snapshot(key: BucketKey): Promise<MemoryListing> {
    const memory = await store.load()
    return {
      place: newestFirst(topicsIn(memory, 'place', key).values()),
      global: newestFirst(memory.global.values()),
    }
  }

  return {
    snapshot,
    load: store.load,
    flushToDisk: store.flush,

    async list(scope: MemoryScope, key: BucketKey): Promise<MemoryEntry[]> {
      // Works because a listing has its fields named after the scopes.
      return (await snapshot(key))[scope]
    },

    async read(scope: MemoryScope, key: BucketKey, name: string): Promise<MemoryEntry | undefined> {
      return topicsIn(await store.load(), scope, key).get(name)
    },

    async renderBlock(key: BucketKey, canWrite = true): Promise<string> {
      return renderMemoryBlock(await snapshot(key), { placeAvailable: Boolean(key), canWrite })
    },

    write: (scope: MemoryScope, key: BucketKey, input: MemoryWriteInput): Promise<MemoryWriteResult> =>
      store.change((memory, save) => {
        // `withTopics` drops place topics that have no key, so without this check the write would
        // report success and keep nothing.
        if (scope === 'place' && !key) {
          return refuse(
            'No project is open, so project memory is unavailable. Open a place in Studio, or use scope "global".',
          )
        }
        const topics = topicsIn(memory, scope, key)
        const old = topics.get(input.name)
        const type = input.type ?? old?.type
        if (!type) {
          return refuse(
            'type is required when creating an entry (project, preference, gotcha, skill, handoff or issues).',
          )
        }
        // An empty description is not a missing one: " " does not fall back to the old text, but
        // is trimmed to "" and refused below.
        const entry: MemoryEntry = {
          name: input.name,
          type,
          description: (input.description ?? old?.description ?? '').trim(),
          body: input.mode === 'append' && old ? `${old.body.trimEnd()}\n${input.body}` : input.body,
          updatedAt: now(),
        }
        // Checks the merged topic, so an append counts with the text it extends: 5990 old
        // characters, a line break and 10 new ones make 6001, one over the usual limit of 6000.
        const complaint = validateMemoryWrite(scope, entry)
        if (complaint) return refuse(complaint)
        if (!old && topics.size >= MAX_ENTRIES_PER_SCOPE) {
          return refuse(
            `This ${scope} memory already has ${MAX_ENTRIES_PER_SCOPE} entries. Merge or delete some before adding more.`,
          )
        }
        save(withTopics(memory, scope, key, new Map(topics).set(entry.name, entry)))
        return { ok: true, entry, created: !old }
      }),

    /** False when there was no such topic. */
    remove: (scope: MemoryScope, key: BucketKey, name: string): Promise<boolean> =>
      store.change((memory, save) => {
        // A copy, because a missing bucket yields the entries of the shared `EMPTY_BUCKET`, and an
        // edit there would show up under other keys.
        const topics = new Map(topicsIn(memory, scope, key))
        const existed = topics.delete(name)
        if (existed) save(withTopics(memory, scope, key, topics))
        return existed
      }),

    /** Makes a topic what it was before this change, unless it has changed again since. */
    revert: ({ scope, key, name, before, after }: TopicChange): Promise<void> =>
      store.change((memory, save) => {
        const topics = new Map(topicsIn(memory, scope, key))
        const current = topics.get(name)
        // Two missing topics compare as equal, so a deletion can be taken back while the name is
        // still free. If the change wrote time 5 and the topic now has 8, it stays.
        if (current?.updatedAt !== after?.updatedAt || current?.body !== after?.body) return
        // The old `updatedAt` comes back too, so the change that wrote this text can be reverted
        // next.
        if (before) topics.set(name, before)
        else topics.delete(name)
        save(withTopics(memory, scope, key, topics))
      }),

    /** Merges buckets into another; of two topics with one name the newer stays. Returns how many topics moved. */
    rekeyProject: (fromKeys: string[], toKey: string): Promise<number> =>
      store.change((memory, save) => {
        const places = new Map(memory.places)
        // The target must not be a source, or its bucket would be deleted after the merge. A key
        // named twice does no harm: its second turn finds no bucket and moves nothing.
        const sources = fromKeys.filter((key) => key !== toKey && places.has(key))
        let moved = 0
        for (const key of sources) {
          moved += mergeInto(places, toKey, bucketOf(places, key))
          places.delete(key)
        }
        // Saves even when no topic moved, since the sources are gone and their import marks have
        // passed to the target.
        if (sources.length > 0) save({ ...memory, places })
        return moved
      }),

    /** Moves a bucket's topics into each of these buckets. Without any, the bucket stays as it is. */
    moveBucket: (fromKey: string, toKeys: string[]): Promise<void> =>
      store.change((memory, save) => {
        const source = memory.places.get(fromKey)
        const targets = toKeys.filter((key) => key !== fromKey)
        // Without a target, deleting the source would lose its topics.
        if (!source || targets.length === 0) return
        const places = new Map(memory.places)
        for (const key of targets) mergeInto(places, key, source)
        places.delete(fromKey)
        save({ ...memory, places })
      }),

    /**
     * Takes over what older versions kept in the open place, once for each bucket and place. Topics that the bucket
     * has already stay as they are. Writes go on while Studio is asked.
     */
    async importFromPlace(
      studio: Pick<StudioLink, 'call' | 'getStudioState'>,
      key: string,
      placeKey: string,
      legacyNotes: string,
    ): Promise<MemoryImportResult> {
      const isImported = ({ places }: Memory) => bucketOf(places, key).imported.includes(placeKey)
      try {
        // Comes before the call to Studio, so a finished import needs no open place.
        if (isImported(await store.load())) return { ok: true, pulled: 0 }
        const { state } = await studio.getStudioState()
        if (!state) return { ok: false, reason: 'unavailable' }
        if (isPlayState(state)) return { ok: false, reason: 'play' }
        const pull = await pullPlaceMemory(studio)
        if (!pull.ok) return { ok: false, reason: 'error', error: pull.error }

        // `await` keeps a failed change inside this `try`, so it ends as an error result like a
        // failed call to Studio.
        return await store.change((memory, save) => {
          // The state may have changed while Studio answered. Checking again stops a second import
          // that ran at the same time, and the bucket is read from the new state so that writes
          // made meanwhile stay.
          if (isImported(memory)) return { ok: true, pulled: 0 }
          const { bucket, pulled } = withImported(
            bucketOf(memory.places, key),
            placeKey,
            pull.entries,
            legacyNotes,
            now(),
          )
          save({ ...memory, places: new Map(memory.places).set(key, bucket) })
          return { ok: true, pulled }
        })
      } catch (cause) {
        return { ok: false, reason: 'error', error: errorMessage(cause) }
      }
    },
  }
}

export type MemoryService = ReturnType<typeof createMemoryService>

const union = (one: readonly string[], other: readonly string[]) => [...new Set([...one, ...other])]

/**
 * Null, undefined and an empty key all get the shared empty bucket, like a key that is not stored.
 */
const bucketOf = (places: Memory['places'], key: BucketKey): PlaceMemoryBucket =>
  (key && places.get(key)) || EMPTY_BUCKET

/** Returns how many topics the target has taken. */
function mergeInto(places: Map<string, PlaceMemoryBucket>, toKey: string, source: PlaceMemoryBucket): number {
  // `places` itself is changed below, so callers pass a copy of the stored map.
  const target = bucketOf(places, toKey)
  // A tie goes to the target: 5 against 5 stays, 2 against 1 is taken. Taken topics are spread
  // last below, so they replace the target's.
  const newer = [...source.entries].filter(([name, { updatedAt }]) => {
    const own = target.entries.get(name)
    return !own || updatedAt > own.updatedAt
  })
  places.set(toKey, {
    entries: new Map([...target.entries, ...newer]),
    imported: union(target.imported, source.imported),
    deleted: union(target.deleted, source.deleted),
    legacyMigrated: target.legacyMigrated || source.legacyMigrated,
  })
  return newer.length
}

const topicsIn = ({ global, places }: Memory, scope: MemoryScope, key: BucketKey): Topics =>
  scope === 'global' ? global : bucketOf(places, key).entries

function withTopics(memory: Memory, scope: MemoryScope, key: BucketKey, entries: Topics): Memory {
  if (scope === 'global') return { ...memory, global: entries }
  if (!key) return memory
  // The spread keeps the bucket's import marks and deleted names; only its topics are replaced.
  return { ...memory, places: new Map(memory.places).set(key, { ...bucketOf(memory.places, key), entries }) }
}
