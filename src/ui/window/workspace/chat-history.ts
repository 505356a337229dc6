const HISTORY_LENGTH = 50

/** The chats that were open, oldest first, and where among them the user is. */
export interface ChatHistory {
  ids: string[]
  index: number
}

/** Opening a chat forgets those that the user had gone back from. */
export function pushChatHistory(history: ChatHistory, chatId: string): ChatHistory {
  if (history.ids[history.index] === chatId) return history
  const ids = [...history.ids.slice(0, history.index + 1), chatId].slice(-HISTORY_LENGTH)
  return { ids, index: ids.length - 1 }
}

/** The next chat back (-1) or forward (1) that still exists, or null. */
export function chatNavStep(
  { ids, index }: ChatHistory,
  direction: -1 | 1,
  exists: ReadonlySet<string> | ((chatId: string) => boolean),
): { chatId: string; history: ChatHistory } | null {
  const isThere = typeof exists === 'function' ? exists : (chatId: string) => exists.has(chatId)
  for (let at = index + direction; ; at += direction) {
    const chatId = ids[at]
    if (chatId === undefined) return null
    if (isThere(chatId)) return { chatId, history: { ids, index: at } }
  }
}
