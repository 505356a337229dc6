import type { ChatRecord } from '../../shared/chats.ts'
import { isRecord } from '../../shared/outside-data.ts'

const LIMIT_MS = 10_000

const isChat = (value: unknown): value is ChatRecord =>
  isRecord(value) && typeof value.id === 'string' && Array.isArray(value.messages)

/** The one long chat that whoever serves the page may put beside it. */
export async function loadBigChat(): Promise<ChatRecord[]> {
  try {
    const reply = await fetch('/bigchat.json', { signal: AbortSignal.timeout(LIMIT_MS) })
    const chat: unknown = await reply.json()
    if (!isChat(chat)) throw new Error('This is no chat.')
    return [{ ...chat, updatedAt: Date.now() }]
  } catch (cause) {
    console.warn('[demo] big chat not loaded', cause)
    return []
  }
}
