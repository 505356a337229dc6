import { expect, test } from 'vitest'
import { digitFromKey, nthSidebarChat } from './chat-order.ts'

test('digits open chats from the newest on, and 9 the oldest', () => {
  const chats = [
    { id: 'b', updatedAt: 2 },
    { id: 'c', updatedAt: 1 },
    { id: 'a', updatedAt: 3 },
  ]
  expect(['1', '3', '9', '4'].map((key) => nthSidebarChat(chats, digitFromKey(key) ?? 0)?.id)).toEqual([
    'a',
    'c',
    'c',
    undefined,
  ])
  expect(['0', '12', 'a', ''].map(digitFromKey)).toEqual([null, null, null, null])
})
