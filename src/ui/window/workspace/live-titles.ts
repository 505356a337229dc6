import type { ChatSummary } from '../../../shared/chats.ts'

/** Titles that the application gave to chats on its own. `epoch` numbers them in the order in which they came. */
export type LiveTitles = Map<string, { title: string; epoch: number }>

/**
 * The chats as they read with the live titles. A list that was asked for before a title came does not know it yet; one
 * asked for later does, and its titles hold. Forgets the titles that the list has caught up with.
 */
export function applyLiveChatTitles(chats: ChatSummary[], liveTitles: LiveTitles, fetchedEpoch: number): ChatSummary[] {
  if (liveTitles.size === 0) return chats
  return chats.map((chat) => {
    const live = liveTitles.get(chat.id)
    if (!live) return chat
    if (live.title !== chat.title && live.epoch > fetchedEpoch) return { ...chat, title: live.title }
    liveTitles.delete(chat.id)
    return chat
  })
}
