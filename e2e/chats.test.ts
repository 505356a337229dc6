import { expect, test } from 'vitest'
import type { ChatGroup, ChatRecord } from '../src/shared/chats.ts'
import { launchOrvane, type Orvane } from './launch.ts'

const sidebar = async ({ bridge }: Orvane) =>
  ((await bridge('listChatsByProject')) as ChatGroup[]).map(
    ({ projectName, chats }) => `${projectName}: ${chats.map(({ title }) => title).join()}`,
  )

test('chats and projects are there again after a quit', async () => {
  const first = await launchOrvane()
  const { dataFolder } = first
  try {
    const project = (await first.bridge('projects.create', { name: 'constructor' })) as { id: string; name: string }
    const chat = (await first.bridge('createChat', { projectId: project.id, projectName: project.name })) as ChatRecord
    await first.bridge('appendChatMessage', { chatId: chat.id, role: 'user', text: 'Make a door' })
  } finally {
    expect(await first.quit()).toBe(0)
  }
  const second = await launchOrvane({ dataFolder })
  try {
    expect(await sidebar(second)).toContain('constructor: Make a door')
    const { page } = second
    await page.getByRole('button', { name: 'Search chats' }).click()
    await page.getByRole('option', { name: 'Make a door constructor' }).click()
    await page.getByRole('log').getByText('Make a door').waitFor()
  } finally {
    await second.kill()
  }
})
