import type { forkSession, getSessionInfo, getSessionMessages } from '@anthropic-ai/claude-agent-sdk'

/**
 * After a broken stream the model is asked without one. The runtime tells such an answer block by block, with the blocks'
 * numbers at the end of the ids, and keeps it as one entry.
 */
const NUMBER_OF_BLOCK = /0{9}[0-9a-f]{3}$/

/**
 * Copies a session up to an entry and returns the copy's id. Undefined when the entry cannot be found.
 *
 * A fork gives its entries new ids, while the chat's rows keep the old ones. So each fork has the id of its source as
 * its title, and an entry that it does not know is looked for there.
 */
export async function forkSessionAt(
  runtime: {
    forkSession: typeof forkSession
    getSessionInfo: typeof getSessionInfo
    getSessionMessages: typeof getSessionMessages
  },
  dir: string,
  sessionId: string,
  upToMessageId: string,
): Promise<string | undefined> {
  try {
    const start = upToMessageId.replace(NUMBER_OF_BLOCK, '')
    const entries = start === upToMessageId ? [] : await runtime.getSessionMessages(sessionId, { dir })
    const entry = entries.find(({ uuid }) => uuid.startsWith(start))?.uuid ?? upToMessageId
    return (await runtime.forkSession(sessionId, { dir, upToMessageId: entry, title: sessionId })).sessionId
  } catch (cause) {
    const source = (await runtime.getSessionInfo(sessionId, { dir }).catch(() => undefined))?.customTitle
    if (source) return forkSessionAt(runtime, dir, source, upToMessageId)
    console.warn('[agent] session not forked', { sessionId, cause })
  }
}
