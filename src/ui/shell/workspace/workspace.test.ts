/*
 * Tests the workspace without any view, against a small in-memory application. That application
 * keeps chats and projects in local variables, records each call made to it, can be told to fail
 * by name, and can push news to the workspace. Tests act through workspace methods, pushes or
 * reported panel statuses, then compare the stores and the recorded calls. Time is simulated, so
 * delayed work runs only when a test advances the clock or settles.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import type { ChatGroup, ChatSummary, PlaceLink, ProjectRecord, ResolvePlaceRequest } from '../../../shared/chats.ts'
import { activeChatOf, type PanelStatus } from './panels.ts'
import { createWorkspace } from './workspace.ts'

// A bare EventTarget is enough of a window to listen on and to send blur to. The focus is read
// through a function, so its value at the time of the call counts.
beforeEach(() => {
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

let hasFocus: boolean

interface StoredChat extends Partial<ChatSummary> {
  id: string
  projectId: string
}

/** The application as far as the window talks to it about chats, projects and places. */
function application(chats: StoredChat[], projects: ProjectRecord[] = []) {
  // Each application starts with the window in focus; the blur test sends only the event and
  // leaves this as it is.
  hasFocus = true
  const asked: unknown[][] = []
  // Holds one listener for each name, so a second subscription under the same name replaces the
  // first.
  const pushes = new Map<string, (news: never) => void>()
  const broken = new Set<string>()
  const project = (id: string) => projects.find((one) => one.id === id)

  const members = {
    // Groups come from the projects first, then from project ids found only on chats. Such an id,
    // for example 'unconnected', gets the name 'Unsorted'. A chat without a title goes by its id.
    listChatsByProject: async (): Promise<ChatGroup[]> =>
      [...new Set([...projects.map(({ id }) => id), ...chats.map(({ projectId }) => projectId)])].map((projectId) => ({
        projectId,
        projectName: project(projectId)?.name ?? 'Unsorted',
        places: project(projectId)?.places,
        chats: chats
          .filter((chat) => chat.projectId === projectId)
          .map((chat) => ({ title: chat.id, updatedAt: 0, ...chat }) as ChatSummary),
      })),
    deleteChat: async (chatId: string) => {
      chats = chats.filter(({ id }) => id !== chatId)
      return true
    },
    renameChat: async ({ chatId, title }: { chatId: string; title: string }) => {
      chats = chats.map((chat) => (chat.id === chatId ? { ...chat, title } : chat))
    },
    setChatUnread: async () => {},
    stopChat: async () => {},
    forgetChatPermissions: async () => {},
    rekeyProjectNotes: async () => 0,
    notifyNeedsInput: async () => {},
    attentionNeedsInput: async () => {},
  }
  const projectMembers = {
    list: async () => projects,
    create: async ({ name }: { name: string }) => {
      const created = { id: `new-${name}`, name, places: [], createdAt: 9, updatedAt: 9 }
      projects = [...projects, created]
      return created
    },
    remove: async (projectId: string) => {
      projects = projects.filter(({ id }) => id !== projectId)
      return true
    },
    linkPlace: async (projectId: string, place: PlaceLink) => {
      // Changes the record in place, so the project objects a test passed in change too.
      project(projectId)?.places.push(place)
      return project(projectId)
    },
    // The record keeps its link; only what the workspace itself remembers shows that a place was
    // unlinked.
    unlinkPlace: async (projectId: string) => project(projectId),
    // Looks at the key alone; the earlier keys are recorded with the call but do not affect the
    // answer.
    resolvePlace: async ({ key }: ResolvePlaceRequest) => ({
      project: projects.find(({ places }) => places.some((place) => place.key === key)) ?? null,
      created: false,
    }),
  }
  // Wraps a group of members so that calls are recorded. The nested projects group writes to the
  // same list, which is why asked finds 'resolvePlace' without a prefix.
  const recorded = <Members extends object>(group: Members): Members =>
    new Proxy(group, {
      get(target, name: string) {
        if (name === 'projects') return recorded(projectMembers)
        // Map.set returns the map, which is truthy, so the expression yields the function that
        // ends the subscription. Subscriptions are not recorded.
        if (name.startsWith('on')) return (tell: () => void) => pushes.set(name, tell) && (() => pushes.delete(name))
        return async (...args: never[]) => {
          // Recorded before the failure check, so a call that fails still shows up in asked.
          asked.push([name, ...args])
          if (broken.has(name)) throw new Error(`${name} failed`)
          // A name without a member above resolves to undefined instead of throwing.
          return (target as Record<string, (...args: never[]) => unknown>)[name]?.(...args)
        }
      },
    })

  const workspace = createWorkspace(recorded(members) as unknown as Tesselyn)
  return {
    workspace,
    broken,
    // A function, because deleting and renaming replace the array.
    chats: () => chats,
    /** What was asked of the application under these names, in order. */
    asked: (...names: string[]) => asked.filter(([name]) => names.includes(name as string)),
    push: (name: string, news?: unknown) => pushes.get(name)?.(news as never),
    titles: () => workspace.chatList.store.get().groups.flatMap(({ chats }) => chats.map(({ title }) => title)),
    activeChat: () => activeChatOf(workspace.panels.get()),
    project: () => workspace.projectsStore.get(),
    // Flags that a test leaves out are false. The chat's id stands in the place of the panel id,
    // so this reaches panels opened by selecting a chat.
    report: (chatId: string, status: Partial<PanelStatus>) =>
      workspace.panelReported(chatId, { busy: false, hasMoreToSend: false, needsInput: false, ...status }),
  }
}

const project = (id: string, updatedAt: number, places: PlaceLink[] = []): ProjectRecord => ({
  id,
  name: id.toUpperCase(),
  places,
  createdAt: 0,
  updatedAt,
})

/**
 * Runs all waiting timers and the promises between them, including those started along the way.
 */
const settle = () => vi.runAllTimersAsync()

test('the window starts in the project that was used last', async () => {
  // Projects b and c tie at 5, and the earlier one in the list wins.
  const { workspace, project: now, activeChat } = application([], [project('a', 1), project('b', 5), project('c', 5)])
  workspace.start()
  await settle()
  expect(workspace.chatList.store.get().hasArrived).toBe(true)
  expect([now().activeId, now().activeName, activeChat()]).toEqual(['b', 'B', null])
})

test('it opens also when the chats cannot be read', async () => {
  const { workspace, broken } = application([{ id: '1', projectId: 'a' }])
  // The failed read must still count as arrived, with no groups.
  broken.add('listChatsByProject')
  workspace.start()
  await settle()
  expect(workspace.chatList.store.get()).toEqual({ groups: [], hasArrived: true })
})

test('another place leaves the notes and the project of the first one alone', async () => {
  const shop = { key: 'place:1', name: 'Shop' }
  const { workspace, asked, project: now } = application([], [project('a', 1, [shop])])
  await workspace.projects.resolvePlace('place:1', 'Shop', 'w1')
  expect(now()).toMatchObject({ placeKey: 'place:1', placeName: 'Shop', unlinkedPlace: null })

  // Neither the key nor the window matches the first place: 'place:1' is not 'place:2', nor is it
  // 'studio:w2'. So only names made from w2 may be carried over, and nothing of Shop.
  await workspace.projects.resolvePlace('place:2', 'Arena', 'w2')
  expect(asked('rekeyProjectNotes').at(-1)).toEqual(['rekeyProjectNotes', ['w2', 'studio:w2'], 'place:2'])
  expect(asked('resolvePlace').at(-1)).toEqual([
    'resolvePlace',
    { key: 'place:2', name: 'Arena', fromKeys: ['studio:w2'], autoCreateIfNone: false },
  ])
  expect(now().unlinkedPlace).toEqual({ key: 'place:2', name: 'Arena' })

  // Resolving the same place again must not move notes a third time; the two calls are one for
  // each place.
  await workspace.projects.resolvePlace('place:2', 'Arena', 'w2')
  expect(asked('rekeyProjectNotes')).toHaveLength(2)

  await workspace.projects.linkPlace('a')
  expect(now().unlinkedPlace).toBeNull()
  await workspace.projects.unlinkPlace('a', 'place:2')
  expect(now().unlinkedPlace).toEqual({ key: 'place:2', name: 'Arena' })
})

test('a late answer about a place that is no longer open changes nothing', async () => {
  const { workspace, project: now } = application([], [project('a', 1, [{ key: 'place:2', name: 'Arena' }])])
  // Still unanswered when the second request starts. No project holds 'place:1', so applying its
  // answer late would show Shop as unlinked.
  const first = workspace.projects.resolvePlace('place:1', 'Shop', 'w1')
  await Promise.all([workspace.projects.resolvePlace('place:2', 'Arena', 'w1'), first])
  expect(now()).toMatchObject({ placeName: 'Arena', unlinkedPlace: null })
})

test('a title that came while the list was on its way is not lost, and a later list holds', async () => {
  const app = application([{ id: '1', projectId: 'a', title: 'Door' }])
  app.workspace.start()
  await settle()
  // The push below does not change the application's own chats, so this list still says 'Door'
  // when it arrives and must not undo the newer title.
  const late = app.workspace.chatList.refresh()
  app.push('onChatRenamed', { chatId: '1', title: 'Faster door' })
  expect(app.titles()).toEqual(['Faster door'])
  await late
  expect(app.titles()).toEqual(['Faster door'])

  // This rename does reach the application, so the pushed title must now give way.
  await app.workspace.renameChat('1', 'My door')
  expect(app.titles()).toEqual(['My door'])
})

test('many changes within a moment refresh the list once', async () => {
  const { workspace, asked } = application([])
  // The calls fall at 0, 100, 200, 300 and 400 ms, and the clock ends at 1100 ms. The workspace is
  // not started, so no other read is counted.
  for (let left = 5; left > 0; left -= 1) {
    workspace.chatList.refreshSoon()
    await vi.advanceTimersByTimeAsync(100)
  }
  await vi.advanceTimersByTimeAsync(600)
  expect(asked('listChatsByProject')).toHaveLength(1)
})

test('a project is created, opened and worked in; deleting it goes back to what is left', async () => {
  const app = application([], [project('a', 1)])
  app.workspace.start()
  await settle()
  await app.workspace.projects.create('Obby')
  expect(app.project()).toMatchObject({ activeId: 'new-Obby', expandProject: { projectId: 'new-Obby' } })
  await app.workspace.projects.remove('new-Obby')
  expect(app.project().activeId).toBe('a')
  await app.workspace.projects.remove('a')
  expect(app.project()).toMatchObject({ activeId: 'unconnected', activeName: 'Unsorted' })
})

test('the project follows the chat on screen', async () => {
  const app = application(
    [
      { id: '1', projectId: 'b' },
      { id: '2', projectId: 'unconnected' },
    ],
    [project('a', 9), project('b', 1)],
  )
  app.workspace.start()
  await settle()
  await app.workspace.selectChat('1')
  expect(app.project().activeId).toBe('b')
  // A chat without a project leaves the active project as it was, but is still marked as read.
  await app.workspace.selectChat('2')
  expect(app.project().activeId).toBe('b')
  expect(app.asked('setChatUnread')).toEqual([
    ['setChatUnread', '1', false],
    ['setChatUnread', '2', false],
  ])
})

test('a chat at work is stopped before it is deleted, and the next one takes its place', async () => {
  const app = application([
    { id: '1', projectId: 'a' },
    { id: '2', projectId: 'a' },
  ])
  await app.workspace.selectChat('1')
  app.report('1', { busy: true })
  await app.workspace.deleteChat('1')
  expect(app.asked('stopChat', 'deleteChat', 'forgetChatPermissions').map(([name]) => name)).toEqual([
    'stopChat',
    'deleteChat',
    'forgetChatPermissions',
  ])
  expect(app.activeChat()).toBe('2')

  // When the deletion fails, the chat must stay both open and stored.
  app.broken.add('deleteChat')
  await app.workspace.deleteChat('2')
  expect([app.activeChat(), app.chats()]).toMatchObject(['2', [{ id: '2' }]])
})

test('a chat that finished unseen is marked', async () => {
  const app = application([{ id: '1', projectId: 'a' }])
  await app.workspace.selectChat('1')
  app.report('1', { busy: true })
  // Takes the chat off the screen while its panel lives on, so the next report tells of work that
  // ended unseen.
  app.workspace.newChat()
  app.report('1', {})
  await settle()
  expect(app.asked('setChatUnread').at(-1)).toEqual(['setChatUnread', '1', true])
})

test('going back passes over deleted chats', async () => {
  const app = application(['1', '2', '3'].map((id) => ({ id, projectId: 'a' })))
  for (const chatId of ['1', '2', '3']) await app.workspace.selectChat(chatId)
  await app.workspace.deleteChat('2')
  app.workspace.stepInHistory(-1)
  expect(app.activeChat()).toBe('1')
  // Lets the selection begun by the step back finish before stepping forward.
  await settle()
  app.workspace.stepInHistory(1)
  expect(app.activeChat()).toBe('3')
})

test('the user is called to a chat that waits out of sight, once for each wait', async () => {
  const app = application([{ id: '1', projectId: 'a', title: 'Door' }])
  app.workspace.start()
  await settle()
  await app.workspace.selectChat('1')
  const wait = (label?: string) => app.report('1', { busy: true, needsInput: true, label })
  // The splice works on the filtered copy and does not empty the record, so calls pile up; this is
  // why the later check skips the first two.
  const calls = () => app.asked('notifyNeedsInput', 'attentionNeedsInput').splice(0)

  wait('Approve script edit')
  expect(calls()).toEqual([])
  // The chat is on screen and already waiting, so losing the window's focus is what triggers the
  // call.
  window.dispatchEvent(new Event('blur'))
  expect(calls()).toEqual([
    ['notifyNeedsInput', { chatId: '1', title: 'Door', body: 'Approve script edit' }],
    ['attentionNeedsInput'],
  ])

  // Ends the first wait, so that the next one counts as new.
  app.report('1', { busy: true })
  app.workspace.newChat()
  // Two reports without a break are a single wait. The call goes out on the first, which has no
  // label and so gets the general text; the later label causes no second call.
  wait()
  wait('Answer questions')
  expect(calls().slice(2)).toEqual([
    ['notifyNeedsInput', { chatId: '1', title: 'Door', body: 'Agent needs your input' }],
  ])
  app.push('onFocusNeedsInput')
  expect(app.activeChat()).toBe('1')
})
