import { isNewChatKey, moveChatTexts, newChatKey, rememberedNewChats } from '../../base/chat-memory.ts'
import { newId } from '../../base/new-id.ts'
import type { DraftExtras, PageMemory } from './page-memory.ts'

/**
 * The name under which a chat's texts are remembered. A chat without messages is in no list, so nobody would find again
 * what is written in it: like a new chat it goes by a name of its own, and the next new chat adopts the texts.
 */
export function createDraftKey({ chatId, memory }: { chatId?: string; memory: PageMemory }) {
  const unlisted = newChatKey(newId())
  let key = chatId ?? unlisted

  function moveTo(next: string) {
    if (next === key) return
    moveChatTexts(key, next)
    const extras = memory.draftExtras.get(key)
    if (extras) memory.draftExtras.set(next, extras)
    memory.draftExtras.delete(key)
    key = next
  }

  return {
    current: () => key,
    /** The chat has its first message. */
    list: moveTo,
    /** The chat has no message any more. */
    unlist: () => moveTo(unlisted),

    /** `adoptTexts` takes over what is written in new chats that are gone, and returns whether it could. */
    open: (adoptTexts: () => boolean) => void memory.openDrafts.set(unlisted, adoptTexts),
    close() {
      memory.openDrafts.delete(unlisted)
      for (const adoptTexts of memory.openDrafts.values()) if (adoptTexts()) return
    },
    /** The names of new chats that no panel has open any more and that still have texts. */
    leftBehind: (): string[] =>
      [...new Set([...rememberedNewChats(), ...[...memory.draftExtras.keys()].filter(isNewChatKey)])].filter(
        (name) => !memory.openDrafts.has(name),
      ),
    takeExtras(name: string): DraftExtras | undefined {
      const extras = memory.draftExtras.get(name)
      memory.draftExtras.delete(name)
      return extras
    },
  }
}

export type DraftKey = ReturnType<typeof createDraftKey>
