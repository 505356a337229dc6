import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatRecord, PlaceLink, ProjectRecord } from '../../../shared/chats.ts'
import type { PanelStatus } from '../../chat/panel-status.ts'
import { createTestBridge } from '../../testing/bridge-fixture.ts'
import { activeChatOf } from './panels.ts'
import { createWorkspace } from './workspace.ts'

let hasFocus: boolean

beforeEach(() => {
  hasFocus = true
  vi.useFakeTimers()
  vi.stubGlobal('window', new EventTarget())
  vi.stubGlobal('document', { hasFocus: () => hasFocus })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const chat = (id: string, projectId = 'a', title = id): ChatRecord => ({
  id,
  projectId,
  projectName: projectId.toUpperCase(),
  title,
  createdAt: 0,
  updatedAt: 0,
  messages: [],
})

const project = (id: string, updatedAt: number, places: PlaceLink[] = []): ProjectRecord => ({
  id,
  name: id.toUpperCase(),
  places,
  createdAt: 0,
  updatedAt,
})

const settle = () => vi.runAllTimersAsync()
const refuse = () => {
  throw new Error('refused')
}

async function openWindow(chats: ChatRecord[] = [], projects: ProjectRecord[] = []) {
  const app = createTestBridge({ chats, projects })
  const workspace = createWorkspace(app.tesselyn)
  workspace.start()
  await settle()
  return {
    ...app,
    ...workspace,
    titles: () => workspace.chatList.store.get().groups.flatMap(({ chats }) => chats.map(({ title }) => title)),
    activeChat: () => activeChatOf(workspace.panels.get()),
    inProject: () => workspace.projects.store.get(),
    report: (panelId: string, status: Partial<PanelStatus>) =>
      workspace.panelReported(panelId, {
        busy: false,
        hasMoreToSend: false,
        holdsMessages: false,
        needsInput: false,
        isEmptied: false,
        ...status,
      }),
  }
}

test.each([
  ['new', null],
  ['back', 'door'],
] as const)('a window that is "%s" shows the chat %s', async (opening, shown) => {
  const stored = new Map<string, string>()
  const storage = {
    getItem: (key: string) => stored.get(key),
    setItem: (key: string, text: string) => stored.set(key, text),
  }
  vi.stubGlobal('localStorage', storage)
  const chats = [chat('door'), chat('wall')]
  await (await openWindow(chats)).selectChat('door')

  const { tesselyn } = createTestBridge({ chats })
  const workspace = createWorkspace({ ...tesselyn, opening })
  workspace.start()
  await settle()
  expect(activeChatOf(workspace.panels.get())).toBe(shown)
})

test('the window starts in the project that was used last', async () => {
  const { chatList, inProject, activeChat } = await openWindow([], [project('a', 1), project('b', 5), project('c', 5)])
  expect(chatList.store.get().hasArrived).toBe(true)
  expect([inProject().activeId, inProject().activeName, activeChat()]).toEqual(['b', 'B', null])
})

test('it opens also when the chats cannot be read', async () => {
  const { tesselyn, answer } = createTestBridge({ chats: [chat('1')] })
  answer({ 'chat:listByProject': refuse })
  const { start, chatList } = createWorkspace(tesselyn)
  start()
  await settle()
  expect(chatList.store.get()).toEqual({ groups: [], hasArrived: true })
})

test('another place leaves the notes and the project of the first one alone', async () => {
  const shop = { key: 'place:1', name: 'Shop' }
  const arena = { key: 'place:2', name: 'Arena' }
  const { projects, asked, inProject, tesselyn } = await openWindow([], [project('a', 1, [shop])])
  await projects.resolvePlace('place:1', 'Shop', 'w1')
  expect(inProject()).toMatchObject({ placeKey: 'place:1', placeName: 'Shop', unlinkedPlace: null })

  await projects.resolvePlace('place:2', 'Arena', 'w2')
  await projects.resolvePlace('place:2', 'Arena', 'w2')
  expect(asked('agent:rekeyProjectNotes').slice(1)).toEqual([
    { fromProjectIds: ['w2', 'studio:w2'], toProjectId: 'place:2' },
  ])
  expect(await tesselyn.projects.list()).toMatchObject([{ places: [shop] }])
  expect(inProject().unlinkedPlace).toEqual(arena)

  await projects.linkPlace('a')
  expect(inProject().unlinkedPlace).toBeNull()
  await projects.unlinkPlace('a', 'place:2')
  expect(inProject().unlinkedPlace).toEqual(arena)
})

test('a place that is published keeps its notes and its project', async () => {
  const { projects, asked, inProject } = await openWindow()
  await projects.resolvePlace('studio:w1', 'Shop', 'w1')
  await projects.resolvePlace('place:9', 'Shop', 'w1')
  expect(asked('agent:rekeyProjectNotes').at(-1)).toMatchObject({
    fromProjectIds: expect.arrayContaining(['studio:w1']),
    toProjectId: 'place:9',
  })
  expect(asked('project:resolvePlace').at(-1)).toMatchObject({ key: 'place:9', fromKeys: ['studio:w1', 'studio:w1'] })
  // Open chats go on without a warning that this is another place.
  expect(inProject().formerPlaceKeys).toContain('studio:w1')
})

test('a place that has no name yet does not go by the name of the last one', async () => {
  const { projects, inProject } = await openWindow()
  const nameAfter = async (...place: Parameters<typeof projects.resolvePlace>) => {
    await projects.resolvePlace(...place)
    return inProject().placeName
  }
  expect(await nameAfter('place:1', 'Shop', 'w1')).toBe('Shop')
  expect(await nameAfter('place:1', null, 'w1')).toBe('Shop')
  expect(await nameAfter('studio:w2', null, 'w2')).toBe('No place')
  expect(await nameAfter('studio:w2', 'Arena', 'w2')).toBe('Arena')
  expect(await nameAfter('place:9', null, 'w2')).toBe('Arena')
})

test('a late answer about a place that is no longer open changes nothing', async () => {
  const { projects, inProject } = await openWindow([], [project('a', 1, [{ key: 'place:2', name: 'Arena' }])])
  const first = projects.resolvePlace('place:1', 'Shop', 'w1')
  await Promise.all([projects.resolvePlace('place:2', 'Arena', 'w1'), first])
  expect(inProject()).toMatchObject({ placeName: 'Arena', unlinkedPlace: null })
})

test('a title that came while the list was on its way is not lost, and a later list holds', async () => {
  const { chatList, push, titles, renameChat } = await openWindow([chat('1', 'a', 'Door')])
  const late = chatList.refresh()
  push('chat:renamed', { chatId: '1', title: 'Faster door' })
  expect(titles()).toEqual(['Faster door'])
  await late
  expect(titles()).toEqual(['Faster door'])

  await renameChat('1', 'My door')
  expect(titles()).toEqual(['My door'])
})

test('many changes within a moment refresh the list once', async () => {
  const { chatList, asked } = await openWindow()
  const before = asked('chat:listByProject').length
  for (let left = 5; left > 0; left -= 1) {
    chatList.refreshSoon()
    await vi.advanceTimersByTimeAsync(100)
  }
  await settle()
  expect(asked('chat:listByProject')).toHaveLength(before + 1)
})

test('a project is created, opened and worked in; deleting it goes back to what is left', async () => {
  const { projects, inProject, asked } = await openWindow([], [project('a', 1)])
  await projects.create('Obby')
  const { activeId, activeName, expandProject } = inProject()
  expect([activeName, expandProject?.projectId]).toEqual(['Obby', activeId])
  // The project that is asked for stands first in the sidebar.
  expect(asked('chat:listByProject').at(-1)).toEqual({ currentProjectId: activeId })
  await projects.remove(activeId)
  expect(inProject().activeId).toBe('a')
  await projects.remove('a')
  expect(inProject()).toMatchObject({ activeId: 'unconnected', activeName: 'Unsorted' })
})

test('the project follows the chat on screen, which counts as read', async () => {
  const chats = [{ ...chat('1', 'b'), unread: true }, chat('2', 'unconnected')]
  const { selectChat, inProject, tesselyn } = await openWindow(chats, [project('a', 9), project('b', 1)])
  const isUnread = async (chatId: string) => Boolean((await tesselyn.getChat(chatId))?.unread)
  await selectChat('1')
  expect(inProject().activeId).toBe('b')
  expect(await isUnread('1')).toBe(false)
  await selectChat('2')
  expect(inProject().activeId).toBe('b')
})

test('a chat at work is stopped before it is deleted, and the next one takes its place', async () => {
  const { selectChat, report, deleteChat, asked, activeChat, answer, titles } = await openWindow([chat('1'), chat('2')])
  await selectChat('1')
  report('1', { busy: true })
  await deleteChat('1')
  expect(asked('agent:stopChat')).toEqual([{ chatId: '1' }])
  expect([activeChat(), titles()]).toEqual(['2', ['2']])

  answer({ 'chat:delete': refuse })
  await deleteChat('2')
  expect([activeChat(), titles()]).toEqual(['2', ['2']])
})

test('a chat that finished unseen is marked', async () => {
  const { selectChat, report, newChat, tesselyn } = await openWindow([chat('1')])
  await selectChat('1')
  report('1', { busy: true })
  newChat()
  report('1', {})
  await settle()
  expect(await tesselyn.getChat('1')).toMatchObject({ unread: true })
})

test('going back passes over deleted chats', async () => {
  const { selectChat, deleteChat, stepInHistory, activeChat } = await openWindow(['1', '2', '3'].map((id) => chat(id)))
  for (const chatId of ['1', '2', '3']) await selectChat(chatId)
  await deleteChat('2')
  stepInHistory(-1)
  expect(activeChat()).toBe('1')
  await settle()
  stepInHistory(1)
  expect(activeChat()).toBe('3')
})

test('the user is called to a chat that waits out of sight, once for each wait', async () => {
  const { selectChat, report, newChat, asked, push, activeChat } = await openWindow([chat('1', 'a', 'Door')])
  const notice = (body: string) => ({ chatId: '1', title: 'Door', body })
  const wait = (label?: string) => report('1', { busy: true, needsInput: true, label })
  await selectChat('1')

  wait('Approve script edit')
  expect(asked('shell:notifyNeedsInput')).toEqual([])
  window.dispatchEvent(new Event('blur'))
  expect(asked('shell:notifyNeedsInput')).toEqual([notice('Approve script edit')])
  expect(asked('shell:attentionNeedsInput')).toHaveLength(1)

  report('1', { busy: true })
  newChat()
  wait()
  wait('Answer questions')
  report('1', { busy: true })
  wait('Answer questions')
  report('1', { busy: true })
  wait('Answer questions')
  expect(asked('shell:notifyNeedsInput').slice(1)).toEqual([
    notice('Agent needs your input'),
    notice('Answer questions'),
    notice('Answer questions'),
  ])
  push('shell:focusNeedsInput', undefined)
  expect(activeChat()).toBe('1')
})

test('a notice leads to its chat, unless that was deleted since', async () => {
  const { push, activeChat } = await openWindow([chat('1')])
  push('shell:focusChat', 'gone')
  await settle()
  expect(activeChat()).toBeNull()
  push('shell:focusChat', '1')
  await settle()
  expect(activeChat()).toBe('1')
})
