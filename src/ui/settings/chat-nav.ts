import type { ChatSummary } from '../../shared/chats.ts'

export type ChatStatus = 'needs-input' | 'busy' | 'errored' | 'unread' | 'idle'

const TITLES: Record<ChatStatus, string> = {
  'needs-input': 'Needs your input',
  busy: 'Running',
  errored: 'Errored',
  unread: 'Unread',
  idle: 'Idle',
}
export const statusDotTitle = (status: ChatStatus): string => TITLES[status]

/** `seenErrors` tells up to which time of change the user has seen each chat's errors. */
export function chatStatus(
  { id, updatedAt, errored, unread }: ChatSummary,
  busyChatIds?: ReadonlySet<string>,
  needsInputChatIds?: ReadonlySet<string>,
  seenErrors?: Readonly<Record<string, number>>,
): ChatStatus {
  if (needsInputChatIds?.has(id)) return 'needs-input'
  if (busyChatIds?.has(id)) return 'busy'
  if (errored && (seenErrors?.[id] ?? 0) < updatedAt) return 'errored'
  return unread ? 'unread' : 'idle'
}

export const sortChatsByDate = <Chat extends Pick<ChatSummary, 'updatedAt'>>(chats: readonly Chat[]): Chat[] =>
  [...chats].sort((a, b) => b.updatedAt - a.updatedAt)

export function relativeTime(ms: number): string {
  const minutes = Math.round((Date.now() - ms) / 60_000)
  if (minutes < 1) return 'just now'
  if (minutes < 60) return `${minutes}m ago`
  const hours = Math.round(minutes / 60)
  return hours < 24 ? `${hours}h ago` : `${Math.round(hours / 24)}d ago`
}

/** 1 is the newest chat; 9 the oldest, however many there are. */
export function nthSidebarChat<Chat extends Pick<ChatSummary, 'updatedAt'>>(
  chats: readonly Chat[],
  digit: number,
): Chat | undefined {
  if (!Number.isInteger(digit) || digit < 1 || digit > 9) return undefined
  return sortChatsByDate(chats).at(digit === 9 ? -1 : digit - 1)
}

export const digitFromKey = (key: string): number | null => (/^[1-9]$/.test(key) ? Number(key) : null)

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
