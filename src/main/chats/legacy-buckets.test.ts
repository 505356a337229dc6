import { expect, test } from 'vitest'
import type { ChatRecord, ProjectRecord } from '../../shared/chats.ts'
import { withLivingProject } from './legacy-buckets.ts'

const project = (id: string, name: string, ...keys: string[]): ProjectRecord => ({
  id,
  name,
  places: keys.map((key) => ({ key, name: key })),
  createdAt: 0,
  updatedAt: 0,
})
const PROJECTS = [
  project('doors', 'Doors', 'place:1'),
  project('ideas', 'Ideas'),
  project('placed ideas', 'Ideas', 'place:2'),
  project('walls', 'Walls', 'place:3'),
  project('more walls', 'Walls', 'place:4'),
]

test.each<[Partial<ChatRecord>, string]>([
  [{ projectId: 'ideas', projectName: 'Doors' }, 'ideas'],
  [{ projectId: 'unconnected', projectName: 'Doors' }, 'unconnected'],
  [{ projectName: 'Doors', placeKey: 'place:3' }, 'walls'],
  [{ projectName: 'Doors', placeKey: 'place:9' }, 'doors'],
  [{ projectName: 'Ideas' }, 'ideas'],
  [{ projectName: 'Ideas', placeKey: 'place:9' }, 'gone'],
  [{ projectName: 'Walls' }, 'gone'],
])('a chat with %j belongs to the project "%s"', (own, projectId) => {
  const chat = { projectId: 'gone', ...own } as ChatRecord
  expect(withLivingProject(chat, PROJECTS).projectId).toBe(projectId)
})
