import type { forkSession, getSessionInfo } from '@anthropic-ai/claude-agent-sdk'

/**
 * Copies a session up to an entry and returns the copy's id. Undefined when the entry cannot be found.
 *
 * A fork gives its entries new ids, while the chat's rows keep the old ones. So each fork has the id of its source as
 * its title, and an entry that it does not know is looked for there.
 */
export async function forkSessionAt(
  runtime: { forkSession: typeof forkSession; getSessionInfo: typeof getSessionInfo },
  dir: string,
  sessionId: string,
  upToMessageId: string,
): Promise<string | undefined> {
  try {
    return (await runtime.forkSession(sessionId, { dir, upToMessageId, title: sessionId })).sessionId
  } catch (cause) {
    const source = (await runtime.getSessionInfo(sessionId, { dir }).catch(() => undefined))?.customTitle
    if (source) return forkSessionAt(runtime, dir, source, upToMessageId)
    console.warn('[agent] session not forked', { sessionId, cause })
  }
}
