import { expect, test } from 'vitest'
import { createCoreState } from '../agent/core-state.ts'
import { testDataFolder } from '../stores/data-folder-fixture.ts'
import { createMemoryBuckets } from './memory-buckets.ts'
import { createMemoryService } from './memory-service.ts'
import { createProjectNotes } from './project-notes.ts'

const folder = testDataFolder()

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
  expect(await Promise.all([runMemoryKey('sorted'), runMemoryKey('unsorted'), runMemoryKey(undefined)])).toEqual([
    'game',
    'place:2',
    'place:2',
  ])
  expect(await Promise.all([mayImportPlace('game', 'place:1'), mayImportPlace('place:2', 'place:2')])).toEqual([
    true,
    true,
  ])
  expect(await Promise.all([mayImportPlace('game', 'place:2'), mayImportPlace('place:3', 'place:2')])).toEqual([
    false,
    false,
  ])
})
