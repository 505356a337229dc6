import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { createMemoryShell } from '../../platform/memory/shell.ts'
import type { ChatMessage, ChatRecord, ProjectRecord } from '../../shared/chats.ts'
import { launchInMemory } from '../app/launch-fixture.ts'
import { createChannels } from '../channels.ts'
import type { Stack } from '../stack/stack.ts'
import { testDataFolder } from '../stores/data-folder-fixture.ts'
import { createUsageStore } from '../stores/usage-store.ts'
import { createChatArea } from './chat-area.ts'

const folder = testDataFolder()

/** What the page can ask, and the area behind it. */
function openPage(stack?: Partial<Stack>) {
  const dataFolder = folder.path()
  const usage = folder.keep(createUsageStore({ dataFolder }))
  const area = folder.keep(createChatArea({ dataFolder, usage, stack: () => stack as Stack }))
  const shell = createMemoryShell()
  createChannels(shell).answer(area.handlers)
  return { page: shell.desktop.openWindow().page.bridges.tesselyn, area, usage }
}

type Page = ReturnType<typeof openPage>['page']

const said = (text: string): ChatMessage => ({ id: text, role: 'assistant', text, createdAt: 1 })

/** Chats as versions without projects filed them. */
const writeOldChats = (...chats: Partial<ChatRecord>[]) =>
  folder.write('chat-history.json', {
    version: 1,
    chats: chats.map((chat, at) => ({
      id: `chat-${at}`,
      title: 'Old',
      createdAt: 1,
      updatedAt: 10 - at,
      messages: [said('Hello')],
      ...chat,
    })),
  })

async function chatIn(page: Page, project: Pick<ProjectRecord, 'id' | 'name'>): Promise<string> {
  const { id } = await page.createChat({ projectId: project.id, projectName: project.name })
  await page.appendChatMessage({ chatId: id, role: 'assistant', text: 'Hello' })
  return id
}

/** The sidebar as "name: number of chats". */
const sidebar = async (page: Page, current?: string) =>
  (await page.listChatsByProject(current)).map(({ projectName, chats }) => `${projectName}: ${chats.length}`)

test('chats of a version without projects find a project of their own', async () => {
  await writeOldChats(
    { projectId: 'place:7', projectName: ' Door   game ' },
    { projectId: 'Ideas', projectName: 'Ideas' },
    { projectId: 'place:7', projectName: 'Door game', placeKey: 'place:8', placeName: 'Copy' },
    { projectId: '__proto__', projectName: '' },
    { projectId: 'unconnected', projectName: 'x' },
    { projectId: '', projectName: 'Ideas' },
  )
  const { page } = openPage()
  const [projects, again] = await Promise.all([page.projects.list(), page.projects.list()])
  expect(projects.map(({ name, places }) => ({ name, places }))).toEqual([
    { name: 'Door game', places: [{ key: 'place:7', name: 'Door game' }] },
    { name: 'Ideas', places: [] },
    { name: '__proto__', places: [] },
  ])
  expect(again).toEqual(projects)
  expect(await sidebar(page)).toEqual(['Door game: 2', 'Ideas: 2', '__proto__: 1', 'Unsorted: 1'])
  expect(await page.getChat('chat-0')).toMatchObject({ placeKey: 'place:7', placeName: ' Door   game ' })
  expect(await page.getChat('chat-2')).toMatchObject({ placeKey: 'place:8', placeName: 'Copy' })
})

test('projects whose file is damaged come back under their ids, which their memory goes by', async () => {
  const before = openPage()
  const project = await before.page.projects.create({ name: 'Doors' })
  await chatIn(before.page, project)
  await before.area.flush()
  await folder.write('projects.json', 'no JSON')
  expect(await openPage().page.projects.list()).toMatchObject([{ id: project.id, name: 'Doors' }])
})

test('there is always a project, also after the last one was deleted', async () => {
  const { page } = openPage()
  const [first] = await page.projects.list()
  expect(first).toMatchObject({ name: 'My project', places: [] })
  expect(await page.projects.remove(first?.id ?? '')).toBe(true)
  expect(await page.projects.remove(first?.id ?? '')).toBe(false)
  expect(await sidebar(page)).toEqual(['My project: 0'])
})

test.each(['list', 'resolvePlace', 'sidebar'] as const)(
  'a project stays deleted when "%s" is asked at the same moment',
  async (question) => {
    const { page } = openPage()
    await page.projects.create({ name: 'Walls' })
    const doomed = await page.projects.create({ name: 'Doors' })
    await chatIn(page, doomed)
    const removing = page.projects.remove(doomed.id)
    if (question === 'list') await page.projects.list()
    else if (question === 'sidebar') await page.listChatsByProject()
    else await page.projects.resolvePlace({ key: 'place:1' })
    expect(await removing).toBe(true)
    expect(await sidebar(page)).toEqual(['Walls: 0', 'Unsorted: 1'])
  },
)

test('the current project comes first and "Unsorted" last, unless it is the current one', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { page } = openPage()
  const walls = await page.projects.create({ name: 'Walls' })
  await chatIn(page, walls)
  await page.createChat({ projectId: walls.id, projectName: 'Never used' })
  await chatIn(page, { id: 'unconnected', name: 'Anything' })
  vi.setSystemTime(Date.now() + 1)
  await page.projects.create({ name: 'Newest' })
  expect(await sidebar(page)).toEqual(['Newest: 0', 'Walls: 1', 'Unsorted: 1'])
  expect(await sidebar(page, ` ${walls.id} `)).toEqual(['Walls: 1', 'Newest: 0', 'Unsorted: 1'])
  expect(await sidebar(page, 'unconnected')).toEqual(['Unsorted: 1', 'Newest: 0', 'Walls: 1'])
})

test('the sidebar marks a chat that ended with an error, and one that was not looked at', async () => {
  const { page, area } = openPage()
  const chatId = await chatIn(page, { id: 'unconnected', name: 'Unsorted' })
  const marks = async () => {
    const chat = (await page.listChatsByProject('unconnected'))[0]?.chats[0]
    return [chat?.errored, chat?.unread, chat?.messageCount]
  }
  expect(await marks()).toEqual([false, false, 1])
  for (const role of ['error', 'system']) await page.appendChatMessage({ chatId, role, text: 'No answer' })
  await page.setChatUnread(chatId, true)
  expect(await marks()).toEqual([true, true, 3])
  await page.appendChatMessage({ chatId, role: 'user', text: 'Again' })
  expect(await marks()).toEqual([false, true, 4])
  expect(await area.chatProjectId(chatId)).toBeUndefined()
})

test('changes of a chat do not send all of its messages to the page again', async () => {
  const { page } = openPage()
  const chatId = await chatIn(page, { id: 'unconnected', name: 'Unsorted' })
  const messageId = (await page.getChat(chatId))?.messages[0]?.id ?? ''
  const changes = [
    () => page.setChatUnread(chatId, true),
    () => page.setAgentSessionId(chatId, 'session'),
    () => page.setMessageChainUuid(chatId, messageId, 'chain'),
    () => page.setMessageDurationMs(chatId, messageId, 5),
    () => page.setPlanStatuses(chatId, messageId, ['done']),
    () => page.setPlanDocument(chatId, messageId, { planSummary: 'Doors' }),
    () => page.renameChat({ chatId, title: 'Doors' }),
    () => page.truncateChatFrom(chatId, 'none'),
  ]
  for (const change of changes) {
    const chat = await change()
    expect(chat).toMatchObject({ id: chatId, unread: true })
    expect(chat).not.toHaveProperty('messages')
  }
  expect(await page.getChat(chatId)).toMatchObject({ title: 'Doors', messages: [{ durationMs: 5 }] })
})

test('a renamed or merged project takes its chats along', async () => {
  const { page, area } = openPage()
  const doors = await page.projects.create({ name: 'Doors', place: { key: 'place:1', name: 'One' } })
  const walls = await page.projects.create({ name: 'Walls', place: { key: 'place:2', name: 'Two' } })
  const chatId = await chatIn(page, doors)
  await page.projects.rename(doors.id, '  Gates ')
  expect(await page.getChat(chatId)).toMatchObject({ projectId: doors.id, projectName: 'Gates' })

  expect(await page.projects.merge(doors.id, doors.id)).toMatchObject({ name: 'Gates' })
  expect(await page.projects.merge(doors.id, walls.id)).toMatchObject({ name: 'Walls' })
  expect(await page.getChat(chatId)).toMatchObject({ projectId: walls.id, projectName: 'Walls' })
  expect(await area.chatProjectId(chatId)).toBe(walls.id)
  for (const key of [walls.id, 'place:1']) {
    expect(await area.projectForMemory(key)).toEqual({ id: walls.id, placeKeys: ['place:2', 'place:1'] })
  }
  expect(await area.projectForMemory('constructor')).toBeUndefined()
})

test('a place belongs to one project', async () => {
  const { page } = openPage()
  const place = { key: 'studio:1', name: 'One' }
  const first = await page.projects.create({ name: '', place: { ...place, name: ' One\n place ' } })
  expect(first.name).toBe('One place')
  const second = await page.projects.create({ name: 'x'.repeat(100), place })
  expect(second.name).toHaveLength(80)
  expect((await page.projects.list()).map(({ places }) => places.length)).toEqual([0, 1])
  await page.projects.linkPlace(first.id, place)
  expect((await page.projects.list()).map(({ places }) => places.length)).toEqual([1, 0])
  expect(await page.projects.linkPlace(first.id, { key: 'constructor', name: '' })).toBeUndefined()
  expect(await page.projects.unlinkPlace(first.id, place.key)).toMatchObject({ places: [] })
})

test('a place that got a new key or name is still known', async () => {
  const { page } = openPage()
  const project = await page.projects.create({ name: 'Doors', place: { key: 'studio:1', name: 'Draft' } })
  expect(await page.projects.resolvePlace({ key: 'place:7', autoCreateIfNone: true })).toEqual({
    project: null,
    created: false,
  })
  const chat = await page.createChat({ projectId: project.id, projectName: 'Doors', placeKey: 'studio:1' })
  const published = await page.projects.resolvePlace({ key: 'place:7', fromKeys: ['', 'place:7', 'studio:1'] })
  expect(await page.getChat(chat.id)).toMatchObject({ placeKey: 'place:7' })
  expect(published).toMatchObject({ project: { id: project.id, places: [{ key: 'place:7', name: 'Draft' }] } })
  const renamed = await page.projects.resolvePlace({ key: 'place:7', name: ' Door  game' })
  expect(renamed.project?.places).toEqual([{ key: 'place:7', name: 'Door game' }])
  expect(renamed.project?.updatedAt).toBe(published.project?.updatedAt)
  expect(await page.projects.list()).toEqual([renamed.project])
})

test('the page gets back only the message it stored, and the counters move', async () => {
  const captureChatCreated = vi.fn()
  const { page, usage } = openPage({ telemetry: { captureChatCreated } as unknown as Stack['telemetry'] })
  const { id } = await page.createChat({ projectId: 'unconnected', projectName: 'Unsorted' })
  for (const text of ['One', 'Two']) {
    const chat = await page.appendChatMessage({ chatId: id, role: 'user', text })
    expect(chat?.messages.map((message) => message.text)).toEqual([text])
  }
  expect(await page.appendChatMessage({ chatId: 'gone', role: 'user', text: 'Three' })).toBeUndefined()
  expect(await usage.summary('today')).toMatchObject({ chats: 1, messages: 2 })
  expect(captureChatCreated).toHaveBeenCalledOnce()
})

test.each<[string, { mode?: 'local'; status?: 'signed-out'; answer?: string; renamed?: boolean }, string]>([
  ['gets a better title', {}, 'Better'],
  ['keeps its title in local mode', { mode: 'local' }, 'Make a door'],
  ['keeps its title while signed out', { status: 'signed-out' }, 'Make a door'],
  ['keeps its title when the answer is none', { answer: '!' }, 'Make a door'],
  ['keeps the title that the user gave it meanwhile', { renamed: true }, 'Mine'],
])('a new chat %s', async (_, { mode = 'remote', status = 'signed-in', answer = '"Better."', renamed }, title) => {
  let reply = (_title: string) => {}
  const post = vi.fn(
    () =>
      new Promise((done) => {
        reply = (title) => done({ ok: true, status: 200, data: { title } })
      }),
  )
  const telemetry = { captureChatCreated() {} }
  const { page } = openPage({ mode, telemetry, session: { getState: () => ({ status }) }, backend: { post } } as never)
  const told = vi.fn()
  page.onChatRenamed(told)
  const { id } = await page.createChat({ projectId: 'unconnected', projectName: 'Unsorted' })
  await page.appendChatMessage({ chatId: id, role: 'user', text: 'Make a door' })
  await page.appendChatMessage({ chatId: id, role: 'user', text: 'Now' })
  if (renamed) await page.renameChat({ chatId: id, title: 'Mine' })
  reply(answer)
  if (title === 'Better') await vi.waitFor(() => expect(told).toHaveBeenCalled())
  else await new Promise((done) => setTimeout(done, 5))
  expect((await page.getChat(id))?.title).toBe(title)
  expect(told.mock.calls).toEqual(title === 'Better' ? [[{ chatId: id, title }]] : [])
  expect(post.mock.calls.length).toBeLessThanOrEqual(1)
})

test('a message sent right before an impatient quit is on disk', async () => {
  vi.spyOn(console, 'info').mockReturnValue()
  const { app, desktop, page } = await launchInMemory({ home: folder.path() })
  const { id } = await page.tesselyn.createChat({ projectId: 'unconnected', projectName: 'Unsorted' })
  void page.tesselyn.appendChatMessage({ chatId: id, role: 'user', text: 'Last words' })
  await Promise.resolve()
  app.quit()
  await new Promise((done) => setTimeout(done, 10))
  app.quit()
  await expect.poll(() => desktop.exitCode).toBe(0)
  const file = await folder.json(join('app-data', 'Orvane', 'chat-history.json'))
  expect(file.chats[0].messages[0].text).toBe('Last words')
})

test('the memory of a merged project joins that of the other, and that of a deleted one its places', async () => {
  const { page } = await launchInMemory()
  const { projects, writeMemory, listMemory } = page.tesselyn
  const [castle, harbour] = [await projects.create({ name: 'Castle' }), await projects.create({ name: 'Harbour' })]
  const remember = (projectId: string, name: string) =>
    writeMemory(projectId, 'place', { name, type: 'project', description: name, body: name })
  const topics = async (key: string) => (await listMemory(key)).place.map(({ name }) => name).sort()
  await remember(castle.id, 'gate')
  await remember(harbour.id, 'ships')

  await projects.merge(castle.id, harbour.id)
  expect(await topics(harbour.id)).toEqual(['gate', 'ships'])

  for (const key of ['place:7', 'place:8']) await projects.linkPlace(harbour.id, { key, name: key })
  await projects.remove(harbour.id)
  expect(await Promise.all(['place:7', 'place:8'].map(topics))).toEqual([
    ['gate', 'ships'],
    ['gate', 'ships'],
  ])
})

test('the memory of a deleted project without a place is kept for the places of its chats', async () => {
  const { page } = await launchInMemory()
  const { projects, createChat, appendChatMessage, writeMemory, listMemory } = page.tesselyn
  const [first] = await projects.list()
  const projectId = first?.id ?? ''
  for (const placeKey of ['place:7', 'place:8']) {
    const { id: chatId } = await createChat({ projectId, projectName: 'My project', placeKey })
    await appendChatMessage({ chatId, role: 'user', text: 'Build a gate' })
  }
  await writeMemory(projectId, 'place', { name: 'gate', type: 'project', description: 'gate', body: 'Three keys.' })
  await projects.create({ name: 'Harbour', place: { key: 'place:8', name: 'Harbour' } })

  await projects.remove(projectId)
  const topics = async (key: string) => (await listMemory(key)).place.map(({ name }) => name)
  expect(await topics('place:7')).toEqual(['gate'])
  expect(await topics('place:8')).toEqual([])
})
