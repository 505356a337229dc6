import type { WebPage } from '../../platform/shell.ts'
import type { ChatRecord } from '../../shared/chats.ts'
import { isRecord } from '../../shared/outside-data.ts'
import { safeSend } from '../channels.ts'
import type { BackendClient } from '../stack/backend.ts'
import type { Stack } from '../stack/stack.ts'
import type { ChatStore } from './chat-store.ts'
import { sanitizeModelTitle, shouldNameWithModel, textForChatTitle } from './chat-titles.ts'

/** A short title that a model found for the text; undefined when there is none to be had. */
async function fetchLiteChatTitle(backend: BackendClient, text: string): Promise<string | undefined> {
  const line = textForChatTitle(text)
  if (!shouldNameWithModel(line)) return undefined
  const reply = await backend.post('/chats/title', { text: line }, { retries: 0, timeoutMs: 12_000 })
  if (reply.ok !== true || !isRecord(reply.data)) return undefined
  return typeof reply.data.title === 'string' ? sanitizeModelTitle(reply.data.title) : undefined
}

/** Replaces the provisional title with a model's, unless the user has renamed the chat meanwhile. */
export async function scheduleLiteTitle(
  { chats, stack }: { chats: ChatStore; stack: Stack | undefined },
  { id: chatId, title: provisional }: ChatRecord,
  text: string,
  page: WebPage,
): Promise<void> {
  if (stack?.mode !== 'remote' || stack.session.getState().status !== 'signed-in') return
  const title = await fetchLiteChatTitle(stack.backend, text)
  if (!title || title === provisional) return
  const renamed = await chats.renameFrom(chatId, provisional, title)
  if (renamed) safeSend(page, 'chat:renamed', { chatId, title: renamed.title })
}
