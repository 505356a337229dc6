/*
 * Checks which bucket a note lands in, and that undo finds it there again, with the real memory
 * service and notes store on a test data folder. The open place and the project lookups are plain
 * variables and stubs. Tests change them between calls to play a user who publishes a place, opens
 * another or puts one into a project.
 */
import { expect, test } from 'vitest'
import { createCoreState } from '../agent/core-state.ts'
import { testDataFolder } from '../stores/data-folder-fixture.ts'
import { createMemoryBuckets } from './memory-buckets.ts'
import { createMemoryService, type TopicChange } from './memory-service.ts'
import { createProjectNotes } from './project-notes.ts'

const folder = testDataFolder()

test('what was written can be reverted, newest first, unless it has changed since', async () => {
  const dataFolder = folder.path()
  // Each reading of the clock is one higher than the last, so the times do not depend on how fast
  // the test runs.
  let time = 0
  const buckets = createMemoryBuckets({
    state: { snapshot: { projectKey: 'place:1', placeId: 'w1' } },
    memory: createMemoryService({ dataFolder, now: () => ++time }),
    notes: createProjectNotes({ dataFolder }),
    memoryProjectFor: async () => undefined,
    chatProjectId: async () => undefined,
  })
  const changes: TopicChange[] = []
  // `unshift` puts the latest change first, the order in which `revert` must undo them: "door"
  // goes from "locked twice" to "locked" and then to "opens".
  const memory = buckets.memoryOf({}, (change) => changes.unshift(change))
  const write = (name: string, body: string) =>
    memory.write('place', { name, type: 'project', description: name, body })
  const revert = async () => {
    // `splice(0)` empties the list while handing it over, so the second round does not undo the
    // first one's changes again.
    for (const change of changes.splice(0)) await buckets.revert(change)
  }
  const topics = async () => (await buckets.list('place:1')).place.map(({ name, body }) => `${name}: ${body}`).sort()

  await write('door', 'opens')
  await write('gate', 'shut')
  // Forgets the first two writes, which makes "opens" and "shut" the state to come back to.
  changes.length = 0
  await write('door', 'locked')
  await write('door', 'locked twice')
  await write('shop', 'sells')
  await memory.remove('place', 'gate')
  await revert()
  expect(await topics()).toEqual(['door: opens', 'gate: shut'])

  await write('door', 'locked')
  await write('shop', 'sells')
  // Written through the buckets and not through the bridge, so `onChange` does not hear of it.
  // "door" no longer holds what the agent wrote and is left alone, while "shop" is still taken
  // back.
  await buckets.write('place:1', 'place', { name: 'door', body: 'as the user says' })
  await revert()
  expect(await topics()).toEqual(['door: as the user says', 'gate: shut'])
})

test('what the agent has noted about a place stays known once the place has a project', async () => {
  const dataFolder = folder.path()
  const state = createCoreState()
  state.snapshot = { projectKey: 'place:1' } as typeof state.snapshot
  // The stubs read this variable at each call, so assigning it later is enough to make the place
  // join a project.
  let project: { id: string; placeKeys: string[] } | undefined
  const { memoryOf } = createMemoryBuckets({
    state,
    memory: createMemoryService({ dataFolder }),
    notes: createProjectNotes({ dataFolder }),
    memoryProjectFor: async (key) => (key === 'game' || key === 'place:1' ? project : undefined),
    chatProjectId: async () => project?.id,
  })
  const topic = { name: 'doors', type: 'project', description: 'Doors', body: 'All doors are red.' } as const
  expect(await memoryOf({ chatId: 'chat' }).write('place', topic)).toMatchObject({ ok: true })
  project = { id: 'game', placeKeys: ['place:1'] }
  // The note was kept under "place:1". Resolving the chat's project first moves that bucket into
  // "game", where the read then finds it.
  expect(await memoryOf({ chatId: 'chat' }).read('place', 'doors')).toMatchObject(topic)
})

test('what a run notes stays with its place when the user opens another one', async () => {
  const dataFolder = folder.path()
  const state = { snapshot: { projectKey: 'studio:w1', placeId: 'w1' } }
  const { memoryOf, list } = createMemoryBuckets({
    state,
    memory: createMemoryService({ dataFolder }),
    notes: createProjectNotes({ dataFolder }),
    memoryProjectFor: async () => undefined,
    chatProjectId: async () => undefined,
  })
  // One bridge serves the whole test, because it is the bridge that remembers the place key of its
  // window.
  const memory = memoryOf({ windowId: 'w1' })
  const note = (name: string) => memory.write('place', { name, type: 'project', description: name, body: name })
  // The user publishes the place before he opens the next.
  state.snapshot = { projectKey: 'place:1', placeId: 'w1' }
  // This call must come before the next snapshot. The bridge takes up the new key "place:1" only
  // when it is used while its window is still the open one; otherwise it would go on with
  // "studio:w1".
  await note('door')
  state.snapshot = { projectKey: 'place:2', placeId: 'w2' }
  // The open place is now "w2", so the bridge keeps "place:1" and "place:2" stays empty.
  await note('gate')
  const notes = await Promise.all(['place:1', 'place:2'].map(list))
  expect(notes.map(({ place }) => place.map(({ name }) => name).sort())).toEqual([['door', 'gate'], []])
})

test('an undo takes a note back also after its place has joined a project', async () => {
  const dataFolder = folder.path()
  let project: { id: string; placeKeys: string[] } | undefined
  const buckets = createMemoryBuckets({
    state: { snapshot: { projectKey: 'place:1', placeId: 'w1' } },
    memory: createMemoryService({ dataFolder }),
    notes: createProjectNotes({ dataFolder }),
    memoryProjectFor: async () => project,
    chatProjectId: async () => project?.id,
  })
  const changes: TopicChange[] = []
  const memory = buckets.memoryOf({ chatId: 'chat' }, (change) => changes.push(change))
  await memory.write('place', { name: 'doors', type: 'project', description: 'Doors', body: 'All doors are red.' })
  project = { id: 'game', placeKeys: ['place:1'] }
  // Listing the project already moves the note from "place:1" to "game", although the recorded
  // change still names the old key.
  expect((await buckets.list('game')).place).toHaveLength(1)
  // `revert` resolves the recorded key again and so looks in "game".
  for (const change of changes) await buckets.revert(change)
  expect((await buckets.list('game')).place).toEqual([])
})

test('a chat remembers for its project, and no project takes over the memory of a place that is not its own', async () => {
  const dataFolder = folder.path()
  const state = createCoreState()
  state.snapshot = { projectKey: 'place:2' } as typeof state.snapshot
  const game = { id: 'game', placeKeys: ['place:1'] }
  const { runMemoryKey, mayImportPlace } = createMemoryBuckets({
    state,
    memory: createMemoryService({ dataFolder }),
    notes: createProjectNotes({ dataFolder }),
    memoryProjectFor: async (key) => (key === game.id || game.placeKeys.includes(key) ? game : undefined),
    chatProjectId: async (chatId) => (chatId === 'sorted' ? game.id : undefined),
  })
  // The sorted chat gets its project even though "place:2" is open. The other two fall back to the
  // open place, which has no project and is therefore its own key.
  expect(await Promise.all([runMemoryKey('sorted'), runMemoryKey('unsorted'), runMemoryKey(undefined)])).toEqual([
    'game',
    'place:2',
    'place:2',
  ])
  expect(await Promise.all([mayImportPlace('game', 'place:1'), mayImportPlace('place:2', 'place:2')])).toEqual([
    true,
    true,
  ])
  // "game" does not own "place:2", and "place:3" is neither the same place nor a project.
  expect(await Promise.all([mayImportPlace('game', 'place:2'), mayImportPlace('place:3', 'place:2')])).toEqual([
    false,
    false,
  ])
})
