// What the switch does to the files of all clients that are installed, Claude Code's first. Failures are thrown.
import { join } from 'node:path'
import type { ExternalClientStatus } from '../../shared/outside-mcp.ts'
import { claudeFile } from './claude-file.ts'
import type { OrvaneServerEntry, StashedNativeEntry } from './client-entries.ts'
import { codexFile } from './codex-file.ts'

export const defaultClientPaths = (home: string) => ({
  claudeJson: join(home, '.claude.json'),
  codexToml: join(home, '.codex', 'config.toml'),
})

type ClientPaths = ReturnType<typeof defaultClientPaths>

const clientsOf = (paths: ClientPaths) => [claudeFile(paths.claudeJson), codexFile(paths.codexToml)]

const detectedClients = (paths: ClientPaths) => clientsOf(paths).filter((client) => client.isDetected())

export const readClientStatus = (paths: ClientPaths): ExternalClientStatus[] =>
  clientsOf(paths).map((client) => {
    const empty = { id: client.id, detected: client.isDetected(), orvane: false, nativeCount: 0 }
    try {
      return empty.detected ? { ...empty, ...client.status() } : empty
    } catch {
      // The next switch tells the user what is wrong with the file.
      return empty
    }
  })

/** Throws what is wrong with the first file that cannot be read or parsed. */
export function checkClientFiles(paths: ClientPaths): void {
  for (const client of detectedClients(paths)) client.status()
}

export function setOrvaneEntry(paths: ClientPaths, entry?: OrvaneServerEntry): void {
  for (const client of detectedClients(paths)) client.setOrvaneEntry(entry)
}

export function removeNativeEntries(paths: ClientPaths, beforeRemove: (entries: StashedNativeEntry[]) => void): void {
  for (const client of detectedClients(paths)) client.removeNativeEntries(beforeRemove)
}

/** Returns the entries that could not be put back. */
export const restoreNativeEntries = (paths: ClientPaths, stash: StashedNativeEntry[]): StashedNativeEntry[] =>
  clientsOf(paths).flatMap((client) =>
    client.isDetected() ? client.restoreNativeEntries(stash) : stash.filter((entry) => entry.client === client.id),
  )

export function addNativeEntry(paths: ClientPaths, command: string, args: string[]): void {
  for (const client of detectedClients(paths)) client.addNativeEntry(command, args)
}
