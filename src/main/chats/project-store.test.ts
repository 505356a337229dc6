import { expect, test } from 'vitest'
import { testDataFolder } from '../stores/data-folder-fixture.ts'
import { createProjectStore } from './project-store.ts'

const folder = testDataFolder()
const open = () => folder.keep(createProjectStore({ dataFolder: folder.path(), now: () => 5 }))

test('a place makes a project only where there is none, and only when asked', async () => {
  const store = open()
  const place = { key: 'place:7', name: ' Door  game ' }
  expect(await store.resolvePlace(place)).toEqual({ project: null, created: false })
  expect(await store.resolvePlace({ key: 'Ideas', autoCreateIfNone: true })).toEqual({ project: null, created: false })
  expect(await store.resolvePlace({ ...place, autoCreateIfNone: true })).toMatchObject({
    project: { name: 'Door game', places: [{ key: 'place:7', name: 'Door game' }] },
    created: true,
  })
  const second = await store.resolvePlace({ key: 'place:8', autoCreateIfNone: true })
  expect(second).toEqual({ project: null, created: false })
})

test('damaged projects are left out alone', async () => {
  const whole = { id: 'whole', name: 'Whole', places: [{ key: 'place:1', name: 'One' }], createdAt: 1, updatedAt: 2 }
  const bare = { id: 'bare', name: 'Bare' }
  const halfLinked = { ...whole, id: 'half', places: [null, { name: 'Two' }, ...whole.places] }
  const unnamed = { ...whole, name: '' }
  await folder.write('projects.json', { projects: [null, { name: 'x' }, unnamed, bare, halfLinked, whole] })
  expect(await open().list()).toEqual([
    { ...bare, places: [], createdAt: 0, updatedAt: 0 },
    { ...whole, id: 'half' },
    whole,
  ])
})
