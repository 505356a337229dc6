import { type OutgoingText, readOutgoingTexts, writeOutgoingTexts } from '../../shell/chat-memory.ts'
import type { PageMemory } from './page-memory.ts'

export interface OutboxOptions {
  chatId(): string | undefined
  memory: PageMemory
}

/**
 * Remembers the user's texts while they are between the composer and the stored chat, so that none is lost, and none is
 * there twice, when the page goes away at that moment.
 */
export function createOutbox({ chatId, memory: { movingTexts } }: OutboxOptions) {
  const own = new Set<string>()

  function put(text: OutgoingText) {
    movingTexts.add(text.id)
    own.add(text.id)
    writeOutgoingTexts(chatId(), [...readOutgoingTexts(chatId()).filter(({ id }) => id !== text.id), text])
  }

  function forget(id: string) {
    movingTexts.delete(id)
    own.delete(id)
    const texts = readOutgoingTexts(chatId())
    const left = texts.filter((text) => text.id !== id)
    if (left.length < texts.length) writeOutgoingTexts(chatId(), left)
  }

  return {
    /** The text leaves the composer or the queue and goes into this row. */
    leaves: (id: string, text: string) => put({ id, text }),
    isStored(id: string) {
      const isReturned = readOutgoingTexts(chatId()).some((text) => text.id === id && text.isReturned)
      if (!isReturned) forget(id)
    },

    /** The user has the text back, and its row must go. */
    returns: (id: string, text: string) => put({ id, text, isReturned: true }),
    /** The stored chat has no such row, or no longer. */
    isGone: forget,

    /** What was on its way when an earlier page went away. */
    leftBehind: (): OutgoingText[] => readOutgoingTexts(chatId()).filter(({ id }) => !movingTexts.has(id)),

    /** The new chat gets its id. Other new chats keep their own texts. */
    moveTo(newChatId: string) {
      const texts = readOutgoingTexts(undefined)
      writeOutgoingTexts(
        newChatId,
        texts.filter(({ id }) => own.has(id)),
      )
      writeOutgoingTexts(
        undefined,
        texts.filter(({ id }) => !own.has(id)),
      )
    },
  }
}

export type Outbox = ReturnType<typeof createOutbox>
