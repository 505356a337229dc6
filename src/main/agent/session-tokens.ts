/*
 * Looks up a saved session's messages and takes the context size from the newest assistant message
 * that has no parent tool call and whose count is above zero.
 */
import type { getSessionMessages } from '@anthropic-ai/claude-agent-sdk'
import { type CallUsage, contextTokensOf } from '../../shared/context-window.ts'
import { isRecord } from '../../shared/outside-data.ts'

/** How full a saved session was at its last answer; nothing when that cannot be told. */
export async function lastContextTokens(
  sessionId: string,
  folder: string,
  readSession?: typeof getSessionMessages,
): Promise<number | undefined> {
  if (!sessionId.trim()) return
  try {
    // The SDK is loaded only when no reader was passed in, and inside the try, so a failed import
    // also ends in undefined.
    const read = readSession ?? (await import('@anthropic-ai/claude-agent-sdk')).getSessionMessages
    const messages = await read(sessionId, { dir: folder })
    return messages
      .filter(({ type, parent_tool_use_id }) => type === 'assistant' && !parent_tool_use_id)
      .map(({ message }) => contextTokensOf(isRecord(message) ? (message.usage as CallUsage | undefined) : undefined))
      .findLast((tokens) => tokens > 0)
  } catch (cause) {
    console.warn('[agent] session not read', { sessionId, cause })
  }
}
