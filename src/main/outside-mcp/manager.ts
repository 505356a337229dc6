import { homedir } from 'node:os'
import { join } from 'node:path'
import { errorMessage } from '../../shared/outcome.ts'
import type { ExternalMcpMode, ExternalMcpStatus } from '../../shared/outside-mcp.ts'
import { createQueue } from '../../shared/queue.ts'
import type { WaitOptions } from '../../shared/timing.ts'
import { resolveStudioMcpCommand } from '../studio/locate.ts'
import { withClaudeLock } from './claude-file.ts'
import { isSameJson } from './client-entries.ts'
import { defaultClientPaths, openClientFiles, readClientStatus, restoreNativeEntries } from './client-files.ts'
import { orvaneEntry, socketPath } from './launcher.ts'
import type { SocketServer, SocketServerOptions } from './socket-server.ts'
import { moveAsideIfUnreadable, readStored, writeStored } from './stored-settings.ts'

export interface ExternalMcpManagerOptions extends Omit<SocketServerOptions, 'socketPath'> {
  dataFolder: string
  isPackaged: boolean
  platform: string
  isHeadless?(): boolean
  home?: string
  studioCommand?(): { command: string; args: string[] }
  clock?: Pick<WaitOptions, 'sleep' | 'now'>
}

/** The switch that decides which Roblox tools Claude Code and Codex get: ours, Studio's own, or none. */
export function createExternalMcpManager(options: ExternalMcpManagerOptions) {
  const { dataFolder, isPackaged, platform, log, home = homedir(), studioCommand = resolveStudioMcpCommand } = options
  const settingsFile = join(dataFolder, 'external-mcp.json')
  const paths = defaultClientPaths(home)
  const queue = createQueue()
  let server: SocketServer | undefined
  let error: string | undefined
  let isDisposed = false

  async function listen() {
    // Most users never turn this on, and the MCP library would slow down their start.
    const { startSocketServer } = await import('./socket-server.ts')
    server ??= await startSocketServer({ ...options, socketPath: socketPath(dataFolder) })
  }

  async function stopListening() {
    const stopping = server
    server = undefined
    await stopping?.close()
  }

  /** All edits are made in memory first: a file that refuses one must not leave the other client half switched. */
  function editFiles(mode: ExternalMcpMode) {
    const files = openClientFiles(paths)
    moveAsideIfUnreadable(settingsFile)
    const stored = readStored(settingsFile)
    const removed = mode === 'native' ? [] : files.flatMap((file) => file.removeNativeEntries())
    let stash = [...stored.stash, ...removed.filter((entry) => !stored.stash.some((kept) => isSameJson(kept, entry)))]

    const entry = mode === 'orvane' ? orvaneEntry(dataFolder, isPackaged) : undefined
    for (const file of files) file.setOrvaneEntry(entry)
    if (mode === 'native' && stash.length > 0) {
      stash = restoreNativeEntries(files, stash)
    } else if (mode === 'native') {
      const { command, args } = studioCommand()
      // The user may have added Studio's server under any name.
      const without = files.filter((file) => file.status().nativeCount === 0)
      if (command) for (const file of without) file.addNativeEntry(command, args)
    }

    // The stash is on disk before a client's file loses an entry.
    if (removed.length > 0) writeStored(settingsFile, { mode: stored.mode, stash })
    for (const file of files) file.save()
    writeStored(settingsFile, { mode, stash })
  }

  async function apply(mode: ExternalMcpMode, purpose: string) {
    error = undefined
    try {
      if (isDisposed) throw new Error('Orvane MCP has shut down.')
      if (platform !== 'darwin') throw new Error('Orvane MCP is currently available on macOS only.')
      await (mode === 'orvane' ? listen() : stopListening())
      await withClaudeLock(paths.claudeJson, () => editFiles(mode), options.clock)
    } catch (cause) {
      error = errorMessage(cause)
      log?.(`[mcp] ${purpose} failed: ${error}`)
    }
  }

  const status = (): ExternalMcpStatus => ({
    mode: readStored(settingsFile).mode,
    clients: readClientStatus(paths),
    serving: server !== undefined,
    connections: server?.connections() ?? 0,
    headless: options.isHeadless?.() ?? false,
    ...(error !== undefined && { error }),
  })

  return {
    status,

    /** Never fails: the status tells what went wrong. */
    setMode: (mode: ExternalMcpMode): Promise<ExternalMcpStatus> =>
      queue(async () => {
        await apply(mode, `switching to ${mode}`)
        return status()
      }),

    /** At the application's start: serves again when the user left the switch on. */
    start: (): Promise<void> =>
      queue(async () => {
        if (!isDisposed && readStored(settingsFile).mode === 'orvane') await apply('orvane', 'start')
      }),

    dispose(): Promise<void> {
      isDisposed = true
      return queue(stopListening)
    },
  }
}

export type ExternalMcpManager = ReturnType<typeof createExternalMcpManager>
