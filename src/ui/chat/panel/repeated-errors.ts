import type { ChatMessage } from '../../../shared/chats.ts'
import type { LogEntry } from '../../transcript/log-entry.ts'

/** Some failures also come as a reply of the agent, word for word. */
const isErrorLikeAssistantText = (text: string, rawError: string): boolean =>
  text.trim() !== '' && text.trim() === rawError.trim()

/** The rows without replies of the last turn that only repeat the error; the rows themselves when there are none. */
export function stripErrorLikeAssistants(rows: LogEntry[], rawError: string): LogEntry[] {
  const lastUser = rows.findLastIndex(({ kind }) => kind === 'user')
  if (lastUser < 0) return rows
  const kept = rows.filter(
    ({ kind, text }, i) => !(i > lastUser && kind === 'assistant' && isErrorLikeAssistantText(text, rawError)),
  )
  return kept.length === rows.length ? rows : kept
}

/** A stored chat without the replies that only repeat an error. */
export function filterHistoryForDisplay(messages: readonly ChatMessage[]): ChatMessage[] {
  const repeated = new Set<ChatMessage>()
  for (const [at, { role, text, rawError = text }] of messages.entries()) {
    if (role !== 'error') continue
    const asked = messages.findLastIndex((message, i) => i < at && message.role === 'user')
    if (asked < 0) continue
    for (const message of messages.slice(asked + 1, at)) {
      if (message.role === 'assistant' && isErrorLikeAssistantText(message.text, rawError)) repeated.add(message)
    }
  }
  return messages.filter((message) => !repeated.has(message))
}
