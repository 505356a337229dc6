import type { deleteSession, listSessions } from '@anthropic-ai/claude-agent-sdk'

/**
 * Deletes sessions, those from which they were forked, and all forks of these: each fork has the id of its source as its
 * title.
 */
export async function deleteSessions(
  runtime: { listSessions: typeof listSessions; deleteSession: typeof deleteSession },
  dir: string,
  sessionIds: readonly string[],
): Promise<void> {
  const family = new Set(sessionIds)
  const forks = (await runtime.listSessions({ dir })).filter(({ customTitle }) => customTitle)
  for (let known = 0; known < family.size; ) {
    known = family.size
    for (const { sessionId, customTitle: source = '' } of forks) {
      if (family.has(sessionId) || family.has(source)) family.add(sessionId).add(source)
    }
  }
  for (const sessionId of family) {
    await runtime.deleteSession(sessionId, { dir }).catch((cause) => {
      if (!/not found/i.test(String(cause))) console.warn('[agent] session not deleted', { sessionId, cause })
    })
  }
}
