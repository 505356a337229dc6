import { join } from 'node:path'
import { fieldsOf, isFilledText, recordsIn, textOf } from '../../shared/outside-data.ts'
import { createJsonStore, type StoreFolder } from '../stores/json-store.ts'
import { readTopic } from './memory-file.ts'
import type { TopicChange } from './memory-service.ts'

const MAX_CHANGES = 100

interface RunChange {
  runId: string
  change: TopicChange
}

interface TopicChangesOptions extends StoreFolder {
  /** Makes a topic what it was before this change, unless it has changed again since. */
  revert(change: TopicChange): Promise<void>
}

/**
 * What each run has changed in the memory. An undo of the run takes it back, also after a restart: a turn without script
 * edits can still be undone then.
 */
export function createTopicChanges({ dataFolder, onHeld, revert }: TopicChangesOptions) {
  const store = createJsonStore<readonly RunChange[]>({
    path: join(dataFolder, 'memory-changes.json'),
    empty: [],
    read: ({ changes }) => recordsIn(changes).flatMap(readChange),
    write: (changes) => JSON.stringify({ version: 1, changes }),
    joinMs: 300,
    onHeld,
    log: { unread: '[memory] changes of runs not read:', unwritten: '[memory] changes of runs not written:' },
  })

  return {
    load: store.load,
    flush: store.flush,

    add: (runId: string, change: TopicChange): Promise<void> =>
      store.change((changes, save) => save([...changes, { runId, change }].slice(-MAX_CHANGES))),

    /** The newest change first. */
    revertRuns: (runIds: string[]): Promise<void> =>
      store.change(async (changes, save) => {
        const undone = changes.filter(({ runId }) => runIds.includes(runId))
        if (undone.length === 0) return
        let left = changes.filter((one) => !undone.includes(one))
        for (const { change } of undone.reverse()) {
          await revert(change)
          // A later run may have replaced this text. Its own undo must not bring the text back.
          left = left.map((later) =>
            isReplacedBy(change, later.change)
              ? { ...later, change: { ...later.change, before: change.before } }
              : later,
          )
        }
        save(left)
      }),
  }
}

export type TopicChanges = ReturnType<typeof createTopicChanges>

const isReplacedBy = ({ name, after }: TopicChange, { before }: TopicChange): boolean =>
  after !== undefined && before?.name === name && before.updatedAt === after.updatedAt && before.body === after.body

function readChange({ runId, change }: Record<string, unknown>): RunChange[] {
  const { scope, key, name, before, after } = fieldsOf(change)
  if (!isFilledText(runId) || !isFilledText(name)) return []
  const topics = { before: readTopic(name, before), after: readTopic(name, after) }
  return [{ runId, change: { scope: scope === 'global' ? scope : 'place', key: textOf(key) || null, name, ...topics } }]
}
