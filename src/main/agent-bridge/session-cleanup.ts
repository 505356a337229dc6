import type { AgentCore } from '../agent/core.ts'
import type { RunStreams } from './run-streams.ts'

/** The runtime's program works on for a moment after its run has ended, and writes its session once more. */
const PROGRAM_END_MS = 5000

export interface SessionCleanupOptions {
  getCore(): Promise<Pick<AgentCore, 'deleteSessions'>>
  runStreams: Pick<RunStreams, 'forgetChat'>
}

/** Deletes what the agent runtime has stored of deleted chats. */
export function createSessionCleanup({ getCore, runStreams }: SessionCleanupOptions) {
  const deletions = new Set<Promise<void>>()

  const warn = (chatId: string) => (cause: unknown) => console.warn('[agent] sessions not deleted', { chatId, cause })

  async function deleteSessions(chatId: string, storedIds: readonly string[]) {
    const writtenIds = await runStreams.forgetChat(chatId)
    const { deleteSessions } = await getCore()
    const remove = () => deleteSessions([...storedIds, ...writtenIds])
    await remove()
    if (writtenIds.length > 0) setTimeout(() => void remove().catch(warn(chatId)), PROGRAM_END_MS).unref()
  }

  return {
    chatDeleted(chatId: string, sessionIds: readonly string[]) {
      const deletion = deleteSessions(chatId, sessionIds)
        .catch(warn(chatId))
        .finally(() => deletions.delete(deletion))
      deletions.add(deletion)
    },
    settled: () => Promise.all(deletions),
  }
}
