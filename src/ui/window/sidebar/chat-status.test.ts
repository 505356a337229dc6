/*
 * Checks the order in which the states of a chat win over each other when several apply at once.
 */
import { expect, test } from 'vitest'
import type { ChatSummary } from '../../../shared/chats.ts'
import { chatStatus } from './chat-status.ts'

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

// The first chat is in both sets, and waiting for input wins. The chats changed at 10, so an error
// seen up to 9 still shows, while one seen up to 10 does not.
test.each([
  ['waits for input while its run goes on', chat('a'), {}, 'needs-input', ['a'], ['a']],
  ['runs', chat('a', { errored: true }), {}, 'busy', ['a'], []],
  ['failed', chat('a', { errored: true, unread: true }), { a: 9 }, 'errored', [], []],
  ['failed, which the user has seen', chat('a', { errored: true, unread: true }), { a: 10 }, 'unread', [], []],
  ['rests', chat('a', { errored: true }), { a: 10 }, 'idle', [], []],
] as const)('a chat that %s', (_, summary, seenErrors, status, busy, needsInput) => {
  expect(chatStatus(summary, new Set(busy), new Set(needsInput), seenErrors)).toBe(status)
})
