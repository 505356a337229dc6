import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import {
  forgetChatTexts,
  type OutgoingText,
  readComposerDraft,
  readOutgoingTexts,
  readQueuedMessages,
  readUnfinishedMessages,
  takeTypedAnswers,
} from '../../base/chat-memory.ts'
import { ipcRetry } from '../../base/ipc-retry.ts'
import { type Draft, messageOf } from './draft.ts'
import type { DraftKey } from './draft-key.ts'
import type { Outbox } from './outbox.ts'

/** Finishes what an earlier page was doing when it went away. Each text is either in its chat by now or given back. */
export const recoverOutgoingTexts = (bridge: Tesselyn, outbox: Outbox, giveBack: (text: OutgoingText) => void) =>
  outbox.settleLeftBehind(async ({ id, chatId, way }) => {
    if (way !== 'returned') {
      const chat = chatId ? await ipcRetry(() => bridge.getChat(chatId)) : undefined
      return !chat?.messages.some((message) => message.id === id)
    }
    if (chatId) await ipcRetry(() => bridge.truncateChatFrom(chatId, id))
    return false
  }, giveBack)

/** What was written in new chats that are gone goes on in this one. */
export async function adoptOrphanedTexts(bridge: Tesselyn, draftKey: DraftKey, outbox: Outbox, draft: Draft) {
  for (const name of draftKey.leftBehind()) {
    const written = [...readQueuedMessages(name), readComposerDraft(name), ...takeTypedAnswers(name)]
    const texts = written.filter((text) => text.trim())
    draft.giveBack({ ...messageOf(texts.join('\n\n')), ...draftKey.takeExtras(name) })
    draft.setUnfinished([...draft.unfinished(), ...readUnfinishedMessages(name)])
    for (const text of readOutgoingTexts(name)) outbox.adopt(text)
    forgetChatTexts(name)
  }
  await recoverOutgoingTexts(bridge, outbox, ({ text }) => draft.giveBack(messageOf(text)))
}
