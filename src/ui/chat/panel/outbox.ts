import { type OutgoingText, readOutgoingTexts, writeOutgoingTexts } from '../../base/chat-memory.ts'
import type { DraftKey } from './draft-key.ts'
import type { PageMemory } from './page-memory.ts'

export interface OutboxOptions {
  draftKey: DraftKey
  chatId(): string | undefined
  memory: PageMemory
}

/**
 * Remembers the user's texts while they are between the composer and the stored chat, so that none is lost, and none is
 * there twice, when the page goes away at that moment.
 */
export function createOutbox({ draftKey, chatId, memory: { movingTexts, settleInTurn } }: OutboxOptions) {
  const read = () => readOutgoingTexts(draftKey.current())

  const placeInQueue = (id: string) => read().find((text) => text.id === id)?.behind

  function put(text: OutgoingText) {
    movingTexts.add(text.id)
    writeOutgoingTexts(draftKey.current(), [...read().filter(({ id }) => id !== text.id), text])
  }

  function forget(id: string) {
    movingTexts.delete(id)
    const left = read().filter((text) => text.id !== id)
    if (left.length < read().length) writeOutgoingTexts(draftKey.current(), left)
  }

  return {
    /** The text leaves the composer or the queue and goes into this row. */
    markSending: (id: string, text: string) => put({ id, text, chatId: chatId(), way: 'in' }),
    /** The agent has the text but has not read it. Should it never do so, the text goes back to its place in the queue. */
    markHandedOver(id: string, text: string, behind: number) {
      if (placeInQueue(id) !== behind || !movingTexts.has(id)) put({ id, text, chatId: chatId(), way: 'in', behind })
    },
    placeInQueue,
    /** The text has arrived, or is no longer needed. */
    markDelivered(id: string) {
      if (read().some((text) => text.id === id && text.way === 'in')) forget(id)
    },

    /** The text was not stored. The next panel that opens the chat gives it back to the user. */
    markFailed: (id: string) => void movingTexts.delete(id),

    /** The row is about to be removed. After that the user gets its text back. */
    markWithdrawing: (id: string, text: string) => put({ id, text, chatId: chatId(), way: 'out' }),
    /** The user has the text back, and its row must go. */
    markReturned: (id: string, text: string) => put({ id, text, chatId: chatId(), way: 'returned' }),
    /** Stops tracking the text, whichever way it was going. */
    forget,

    /** The new chat has got its id. */
    addChatId: () =>
      writeOutgoingTexts(
        draftKey.current(),
        read().map((text) => ({ ...text, chatId: text.chatId ?? chatId() })),
      ),

    /** Takes over a text of a new chat that is gone. */
    adopt: (text: OutgoingText) => writeOutgoingTexts(draftKey.current(), [...read(), text]),
    /** Checks the texts that were on their way when an earlier page went away, and gives back those that got lost. */
    settleLeftBehind: (isLost: (text: OutgoingText) => Promise<boolean>, giveBack: (text: OutgoingText) => void) =>
      settleInTurn(async () => {
        for (const text of read().filter(({ id }) => !movingTexts.has(id))) {
          const lost = await isLost(text)
          // Another new chat may have adopted it meanwhile.
          if (!read().some(({ id }) => id === text.id)) continue
          if (lost) giveBack(text)
          forget(text.id)
        }
      }),
  }
}

export type Outbox = ReturnType<typeof createOutbox>
