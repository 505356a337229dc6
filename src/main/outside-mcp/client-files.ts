import { join } from 'node:path'
import type { ExternalClientStatus } from '../../shared/outside-mcp.ts'
import { openClaudeFile } from './claude-file.ts'
import type { ClientFile, StashedNativeEntry } from './client-entries.ts'
import { openCodexFile } from './codex-file.ts'

export const defaultClientPaths = (home: string) => ({
  claudeJson: join(home, '.claude.json'),
  codexToml: join(home, '.codex', 'config.toml'),
})

type ClientPaths = ReturnType<typeof defaultClientPaths>

const clientsOf = (paths: ClientPaths) => [
  { id: 'claude-code' as const, open: () => openClaudeFile(paths.claudeJson) },
  { id: 'codex' as const, open: () => openCodexFile(paths.codexToml) },
]

/** The files of the clients that are installed. Throws what is wrong with the first that cannot be read or parsed. */
export const openClientFiles = (paths: ClientPaths): ClientFile[] =>
  clientsOf(paths).flatMap(({ open }) => open() ?? [])

export const readClientStatus = (paths: ClientPaths): ExternalClientStatus[] =>
  clientsOf(paths).map(({ id, open }) => {
    const empty = { id, orvane: false, nativeCount: 0 }
    try {
      const file = open()
      return { ...empty, detected: file !== undefined, ...file?.status() }
    } catch {
      // The next switch tells the user what is wrong with the file.
      return { ...empty, detected: true }
    }
  })

/** Returns the entries that could not be put back, also those of a client that is gone. */
export const restoreNativeEntries = (files: ClientFile[], stash: StashedNativeEntry[]): StashedNativeEntry[] => {
  const pending = files.flatMap((file) => file.restoreNativeEntries(stash))
  return stash.filter((entry) => pending.includes(entry) || !files.some(({ id }) => id === entry.client))
}
