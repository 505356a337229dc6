import { isNewChatKey, moveChatTexts, newChatKey, rememberedNewChats } from '../../base/chat-memory.ts'
import { newId } from '../../base/new-id.ts'
import type { DraftExtras, PageMemory } from './page-memory.ts'

/**
 * The name under which a chat's texts are remembered. A chat without messages is in no list, so nobody would find again
 * what is written in it: like a new chat it goes by a name of its own, and the next new chat inherits the texts.
 */
export function createTextHome({ chatId, memory }: { chatId?: string; memory: PageMemory }) {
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
    key: () => key,
    /** The chat has its first message. */
    list: moveTo,
    /** The chat has no message any more. */
    unlist: () => moveTo(unlisted),

    /** `inherit` takes over what is written in new chats that are gone, and answers whether it could. */
    open: (inherit: () => boolean) => void memory.heirs.set(unlisted, inherit),
    close() {
      memory.heirs.delete(unlisted)
      for (const inherit of memory.heirs.values()) if (inherit()) return
    },
    /** New chats that nobody has open any more, and in which something still stands. */
    leftBehind: (): string[] =>
      [...new Set([...rememberedNewChats(), ...[...memory.draftExtras.keys()].filter(isNewChatKey)])].filter(
        (name) => !memory.heirs.has(name),
      ),
    takeExtras(name: string): DraftExtras | undefined {
      const extras = memory.draftExtras.get(name)
      memory.draftExtras.delete(name)
      return extras
    },
  }
}

export type TextHome = ReturnType<typeof createTextHome>
