import { expect, test } from 'vitest'
import { createCoreState } from '../../agent/core-state.ts'
import { createMemoryBuckets } from '../../memory/memory-buckets.ts'
import { createMemoryService } from '../../memory/memory-service.ts'
import { createProjectNotes } from '../../memory/project-notes.ts'
import { testDataFolder } from '../../stores/data-folder-fixture.ts'
import { scriptedStudio } from '../../studio/scripted-studio-fixture.ts'
import { connectTools } from '../tool-fixture.ts'

const folder = testDataFolder()

test('topics are written, read, extended and deleted', async () => {
  const dataFolder = folder.path()
  const memory = createMemoryService({ dataFolder, now: () => Date.UTC(2031, 4, 6) })
  folder.keep({ flush: memory.flushToDisk })
  const buckets = createMemoryBuckets({
    state: createCoreState(),
    memory,
    notes: createProjectNotes({ dataFolder }),
    memoryProjectFor: async () => undefined,
    chatProjectId: async () => 'project',
  })
  const { ask } = await connectTools(await scriptedStudio(() => 'ok'), {
    context: {
      memory: buckets.memoryOf({ chatId: 'chat' }),
    },
  })

  expect(await ask('memory_read', { name: 'doors' })).toBe('Error: No place memory topic "doors". There are none yet.')
  expect(await ask('memory_write', { name: 'doors', body: '- slide' })).toMatch(/^Error: type is required/)
  const doors = { name: 'doors', type: 'project', description: 'How doors work', body: '- slide' }
  expect(await ask('memory_write', doors)).toBe('Created place memory "doors" (7 chars, saved for this project).')
  expect(await ask('memory_write', { name: 'doors', body: '- lock', mode: 'append' })).toBe(
    'Updated place memory "doors" (14 chars, saved for this project).',
  )
  expect(await ask('memory_write', { ...doors, scope: 'global' })).toBe(
    'Created global memory "doors" (7 chars, saved for every place).',
  )
  expect(await ask('memory_read', { name: 'doors' })).toBe(
    'doors (project, place, updated 2031-05-06)\nHow doors work\n\n- slide\n- lock',
  )
  expect(await ask('memory_read', { name: 'gates' })).toBe('Error: No place memory topic "gates". Existing: doors.')
  expect(await ask('memory_delete', { name: 'doors' })).toBe('Deleted place memory "doors".')
  expect(await ask('memory_delete', { name: 'doors' })).toBe('Error: No place memory topic "doors".')
  expect(await ask('memory_read', { name: 'doors', scope: 'global' })).toContain('- slide')
})
