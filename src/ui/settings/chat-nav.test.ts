import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatSummary } from '../../shared/chats.ts'
import {
  type ChatHistory,
  chatNavStep,
  chatStatus,
  digitFromKey,
  nthSidebarChat,
  pushChatHistory,
  relativeTime,
} from './chat-nav.ts'

const chat = (id: string, more: Partial<ChatSummary> = {}): ChatSummary => ({
  id,
  projectId: 'p',
  projectName: 'P',
  title: id,
  createdAt: 0,
  updatedAt: 10,
  messageCount: 1,
  unread: false,
  errored: false,
  ...more,
})

test.each([
  ['waits for input while its run goes on', chat('a'), {}, 'needs-input', ['a'], ['a']],
  ['runs', chat('a', { errored: true }), {}, 'busy', ['a'], []],
  ['failed', chat('a', { errored: true, unread: true }), { a: 9 }, 'errored', [], []],
  ['failed, which the user has seen', chat('a', { errored: true, unread: true }), { a: 10 }, 'unread', [], []],
  ['rests', chat('a', { errored: true }), { a: 10 }, 'idle', [], []],
] as const)('a chat that %s', (_, summary, seenErrors, status, busy, needsInput) => {
  expect(chatStatus(summary, new Set(busy), new Set(needsInput), seenErrors)).toBe(status)
})

const SECOND = 1000
const MINUTE = 60 * SECOND
const HOUR = 60 * MINUTE

beforeEach(() => {
  vi.useFakeTimers({ now: 1e12 })
})
afterEach(() => {
  vi.useRealTimers()
})

test.each([
  [-5 * MINUTE, 'just now'],
  [29 * SECOND, 'just now'],
  [30 * SECOND, '1m ago'],
  [59.5 * MINUTE, '1h ago'],
  [89 * MINUTE, '1h ago'],
  [90 * MINUTE, '2h ago'],
  [23.5 * HOUR, '1d ago'],
  [36 * HOUR, '2d ago'],
])('%i ms ago reads "%s"', (age, text) => {
  expect(relativeTime(Date.now() - age)).toBe(text)
})

test('digits open chats from the newest on, and 9 the oldest', () => {
  const chats = [chat('b', { updatedAt: 2 }), chat('c', { updatedAt: 1 }), chat('a', { updatedAt: 3 })]
  expect(['1', '3', '9', '4'].map((key) => nthSidebarChat(chats, digitFromKey(key) ?? 0)?.id)).toEqual([
    'a',
    'c',
    'c',
    undefined,
  ])
  expect(['0', '12', 'a', ''].map(digitFromKey)).toEqual([null, null, null, null])
})

const visited = (...ids: string[]) => ids.reduce<ChatHistory>(pushChatHistory, { ids: [], index: -1 })

test('back and forward lead through the chats that were open', () => {
  const all = () => true
  const back = chatNavStep(visited('a', 'b', 'c'), -1, all)
  const further = back && chatNavStep(back.history, -1, all)
  expect(further).toEqual({ chatId: 'a', history: { ids: ['a', 'b', 'c'], index: 0 } })
  expect(further && chatNavStep(further.history, -1, all)).toBeNull()
  expect(further && pushChatHistory(further.history, 'd')).toEqual({ ids: ['a', 'd'], index: 1 })
})

test('deleted chats are stepped over, reopening the current one changes nothing, and 50 are remembered', () => {
  const history = visited('a', 'b', 'c')
  expect(chatNavStep(history, -1, new Set(['a', 'c']))?.chatId).toBe('a')
  expect(pushChatHistory(history, 'c')).toBe(history)
  const long = visited(...Array.from({ length: 51 }, (_, index) => `chat-${index}`))
  expect([long.ids.length, long.ids[0], long.index]).toEqual([50, 'chat-1', 49])
})
