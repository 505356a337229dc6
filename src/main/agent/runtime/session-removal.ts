import { readdir, readFile, rm } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { deleteSession, listSessions } from '@anthropic-ai/claude-agent-sdk'
import type { RuntimeHome } from './query-options.ts'

/** Where the runtime's program logs calls, whatever its settings say. */
function logFolder({ environment: env = process.env }: RuntimeHome): string {
  const home = env.HOME ?? homedir()
  if (process.platform === 'darwin') return join(home, 'Library', 'Caches', 'claude-cli-nodejs')
  if (process.platform === 'win32')
    return join(env.LOCALAPPDATA ?? join(home, 'AppData', 'Local'), 'claude-cli-nodejs', 'Cache')
  return join(env.XDG_CACHE_HOME || join(home, '.cache'), 'claude-cli-nodejs')
}

const namesIn = (folder: string): Promise<string[]> => readdir(folder, { recursive: true }).catch(() => [])

/** Deletes the logs of these sessions, which hold what failed calls have answered. Each file belongs to one session. */
async function deleteLogs(home: RuntimeHome, sessionIds: ReadonlySet<string>) {
  // The sessions and the logs of a working folder lie under the same name.
  for (const project of await readdir(join(home.configFolder, 'projects')).catch(() => [])) {
    const folder = join(logFolder(home), project)
    for (const name of await namesIn(folder)) {
      const path = join(folder, name)
      if (!path.endsWith('.jsonl')) continue
      try {
        const log = await readFile(path, 'utf8')
        if ([...sessionIds].some((id) => log.includes(id))) await rm(path)
      } catch (cause) {
        console.warn('[agent] log of calls not deleted', { cause })
      }
    }
  }
}

/**
 * Deletes sessions, those from which they were forked, and all forks of these: each fork has the id of its source as its
 * title.
 */
export async function deleteSessions(
  runtime: { listSessions: typeof listSessions; deleteSession: typeof deleteSession },
  home: RuntimeHome,
  sessionIds: readonly string[],
): Promise<void> {
  const dir = home.folder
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
  await deleteLogs(home, family)
}
