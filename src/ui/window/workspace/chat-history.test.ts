/*
 * Checks stepping, forgetting and the length limit, with each step starting from the history that
 * the one before returned.
 */
import { expect, test } from 'vitest'
import { type ChatHistory, chatNavStep, pushChatHistory } from './chat-history.ts'

const visited = (...ids: string[]) => ids.reduce<ChatHistory>(pushChatHistory, { ids: [], index: -1 })

test('back and forward lead through the chats that were open', () => {
  const all = () => true
  const back = chatNavStep(visited('a', 'b', 'c'), -1, all)
  const further = back && chatNavStep(back.history, -1, all)
  expect(further).toEqual({ chatId: 'a', history: { ids: ['a', 'b', 'c'], index: 0 } })
  expect(further && chatNavStep(further.history, -1, all)).toBeNull()
  // The user stands on a at index 0, so opening d drops b and c.
  expect(further && pushChatHistory(further.history, 'd')).toEqual({ ids: ['a', 'd'], index: 1 })
})

test('deleted chats are stepped over, reopening the current one changes nothing, and 50 are remembered', () => {
  const history = visited('a', 'b', 'c')
  expect(chatNavStep(history, -1, new Set(['a', 'c']))?.chatId).toBe('a')
  expect(pushChatHistory(history, 'c')).toBe(history)
  // Numbers 0 to 50 make 51 chats, so chat-0 falls out and the last index is 49.
  const long = visited(...Array.from({ length: 51 }, (_, index) => `chat-${index}`))
  expect([long.ids.length, long.ids[0], long.index]).toEqual([50, 'chat-1', 49])
})
