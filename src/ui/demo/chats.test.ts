import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createBridges } from '../../bridge/bridge.ts'
import type { AppendMessageRequest } from '../../shared/chats.ts'
import { readDemoSettings } from './address.ts'
import { createDemoApplication } from './application.ts'
import { seededChats } from './seeds.ts'

beforeEach(() => void vi.useFakeTimers({ now: 1e12 }))
afterEach(() => void vi.useRealTimers())

function open(scenario = 'populated') {
  const settings = readDemoSettings(new URLSearchParams({ mock: scenario }))
  const { raw } = createDemoApplication({ settings, chats: seededChats(settings) })
  return createBridges(raw, { arguments: [], platform: 'win32' }).tesselyn
}

const names = async (page: ReturnType<typeof open>, current?: string) =>
  (await page.listChatsByProject(current)).map(({ projectName, chats }) => [projectName, ...chats.map(({ id }) => id)])

test('seeded chats become a project of the place they are about', async () => {
  const page = open()
  expect(await names(page, 'unconnected')).toEqual([
    ['No place', 'c1'],
    ['Zombie Shooter', 'c4', 'c3', 'c2'],
  ])
  expect(await page.projects.resolvePlace({ key: 'place:123456' })).toMatchObject({ project: { id: 'proj-1' } })
  await page.projects.remove('proj-1')
  expect(await names(page)).toEqual([['Unsorted', 'c4', 'c3', 'c2', 'c1']])
})

test('what a chat showed is there when it is opened again', async () => {
  const page = open('onboarding')
  const { id: chatId } = await page.createChat({
    projectId: 'p',
    projectName: 'P',
    placeKey: 'place:1',
    placeName: 'Town',
  })
  const { id } = await page.createChat({ projectId: 'p', projectName: 'P' })
  expect(id).not.toBe(chatId)

  const image = await page.saveChatImage('AAAA', 'image/png')
  if (!image.ok) throw new Error(image.error)
  const row: AppendMessageRequest = {
    chatId,
    clientId: 'message-1',
    role: 'user',
    text: 'Like in this picture, please: a bank whose door opens at nine.',
    attachments: [{ id: image.id, mimeType: image.mimeType }],
    midRun: true,
  }
  await page.appendChatMessage(row)
  expect((await page.appendChatMessage(row))?.messages).toHaveLength(1)
  await page.appendChatMessage({ chatId, role: 'assistant', text: 'Done.' })

  const chat = await page.getChat(chatId)
  expect(chat).toMatchObject({ placeKey: 'place:1', placeName: 'Town', title: row.text.slice(0, 60) })
  expect(chat?.messages).toMatchObject([
    { id: 'message-1', midRun: true, attachments: [{ id: image.id }] },
    { text: 'Done.' },
  ])
  expect(await page.getUiScreenshotDataUrl(image.id)).toBe('data:image/png;base64,AAAA')
})

test('taking back messages ends the session that remembers them', async () => {
  const page = open()
  await page.setAgentSessionId('c4', ' session ')
  expect(await page.truncateChatFrom('c4', 'none')).toMatchObject({ agentSessionId: 'session' })
  await page.truncateChatFrom('c4', 'p2')
  const left = await page.getChat('c4')
  expect(left?.messages.map(({ id }) => id)).toEqual(['p1'])
  expect(left?.agentSessionId).toBeUndefined()
})

test('a place belongs to one project', async () => {
  const page = open()
  await page.projects.list()
  const place = { key: 'place:123456', name: 'Shooter' }
  const project = await page.projects.create({ name: ' Nights ', place })
  expect(project).toMatchObject({ name: 'Nights', places: [place] })
  expect(await page.projects.merge(project.id, 'proj-1')).toMatchObject({ id: 'proj-1', places: [place] })
  expect(await page.projects.list()).toHaveLength(1)
})
