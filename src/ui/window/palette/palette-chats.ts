import type { ChatGroup } from '../../../shared/chats.ts'
import { sortChatsByDate } from '../../base/chat-order.ts'

export interface PaletteChat {
  id: string
  title: string
  projectName: string
  updatedAt: number
}

/** Every chat of every project, the newest first. */
export const paletteChats = (groups: readonly ChatGroup[]): PaletteChat[] =>
  sortChatsByDate(
    groups.flatMap(({ projectName, chats }) =>
      chats.map(({ id, title, updatedAt }) => ({ id, title, projectName, updatedAt })),
    ),
  )

/** Those whose title or project holds the text, in the same order. */
export function matchingChats(chats: PaletteChat[], query: string): PaletteChat[] {
  const wanted = query.trim().toLowerCase()
  if (!wanted) return chats
  return chats.filter(({ title, projectName }) =>
    [title, projectName].some((name) => name.toLowerCase().includes(wanted)),
  )
}
