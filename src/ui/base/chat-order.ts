import type { ChatSummary } from '../../shared/chats.ts'

export const sortChatsByDate = <Chat extends Pick<ChatSummary, 'updatedAt'>>(chats: readonly Chat[]): Chat[] =>
  [...chats].sort((a, b) => b.updatedAt - a.updatedAt)

/** 1 is the newest chat; 9 the oldest, however many there are. */
export function nthSidebarChat<Chat extends Pick<ChatSummary, 'updatedAt'>>(
  chats: readonly Chat[],
  digit: number,
): Chat | undefined {
  if (!Number.isInteger(digit) || digit < 1 || digit > 9) return undefined
  return sortChatsByDate(chats).at(digit === 9 ? -1 : digit - 1)
}

export const digitFromKey = (key: string): number | null => (/^[1-9]$/.test(key) ? Number(key) : null)
