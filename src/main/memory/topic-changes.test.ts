/*
 * Lets three runs overwrite one topic, then undoes them out of order to check that the recorded
 * changes stay usable.
 */
import { expect, test } from 'vitest'
import { testDataFolder } from '../stores/data-folder-fixture.ts'
import { createMemoryService } from './memory-service.ts'
import { createTopicChanges } from './topic-changes.ts'

const folder = testDataFolder()

test('what runs have noted is taken back with them, also after a restart, and never comes back with a later undo', async () => {
  const dataFolder = folder.path()
  const memory = createMemoryService({ dataFolder })
  const start = () => folder.keep(createTopicChanges({ dataFolder, revert: memory.revert }))
  const topic = { scope: 'place', key: 'p', name: 'handoff' } as const
  const body = async () => (await memory.read('place', 'p', 'handoff'))?.body

  const before = start()
  for (const runId of ['one', 'two', 'three']) {
    // Read before the write, as the undo needs the text that the run replaced.
    const old = await memory.read('place', 'p', 'handoff')
    const written = await memory.write('place', 'p', {
      name: 'handoff',
      type: 'handoff',
      description: 'd',
      body: runId,
    })
    if (written.ok) await before.add(runId, { ...topic, before: old, after: written.entry })
  }
  await before.flush()

  // A second store on the same file plays the restart, so the changes had to be flushed first.
  const later = start()
  // The text of run two has been replaced, so the topic stays. But the change of run three now has
  // "one" as its `before`, which is why undoing it gives "one" and not "two".
  await later.revertRuns(['two'])
  expect(await body()).toBe('three')
  await later.revertRuns(['three'])
  expect(await body()).toBe('one')
  await later.revertRuns(['one'])
  expect(await body()).toBeUndefined()
  await memory.flushToDisk()
})
