import type { ChatRecord } from '../../shared/chats.ts'
import { isRecord } from '../../shared/outside-data.ts'

const LIMIT_MS = 10_000

const isChat = (value: unknown): value is ChatRecord =>
  isRecord(value) && typeof value.id === 'string' && Array.isArray(value.messages)

/** Loads the chat record that the page's server may offer as `/bigchat.json`. */
export async function loadBigChat(): Promise<ChatRecord[]> {
  try {
    const reply = await fetch('/bigchat.json', { signal: AbortSignal.timeout(LIMIT_MS) })
    const chat: unknown = await reply.json()
    if (!isChat(chat)) throw new Error('The file holds no chat record.')
    return [{ ...chat, updatedAt: Date.now() }]
  } catch (cause) {
    console.warn('[demo] big chat not loaded', cause)
    return []
  }
}
