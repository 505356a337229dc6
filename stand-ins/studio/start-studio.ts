/** Plays Roblox Studio: opens places and offers them through an MCP program, as Studio does. */

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { noFaults } from './faults.ts'
import { type StudioRequest, serveMcp } from './mcp-session.ts'
import { openPlace, type PlaceOptions, type StudioWindow } from './place.ts'
import { starterPlace } from './starter-place.ts'

export interface StudioOptions {
  /** The places that are open at first, each in a window of its own: the starter place when left out. */
  places?: PlaceOptions[]
}

const MCP_PROGRAM = join(import.meta.dirname, 'studio-mcp.mjs')

/** What such a script is most likely meant to be. */
function classOfNew(path: string, source: string): string {
  if (/^return\b/m.test(source)) return 'ModuleScript'
  return /^(?:game\.)?Starter|^(?:game\.)?ReplicatedFirst/.test(path) ? 'LocalScript' : 'Script'
}

export async function startStudio({ places = [starterPlace()] }: StudioOptions = {}) {
  // A user's folder may have these characters, which a command interpreter reads as syntax.
  const folder = mkdtempSync(join(tmpdir(), 'studio (a&b) '))
  const isWindows = process.platform === 'win32'
  const address = isWindows ? `\\\\.\\pipe\\${folder.split('\\').at(-1)}` : join(folder, 'socket')
  const program = join(folder, isWindows ? 'StudioMCP.cmd' : 'StudioMCP')
  const command = `"${process.execPath}" "${MCP_PROGRAM}" "${address}"`
  // Code page 65001 makes cmd.exe read the paths as UTF-8.
  const batch = `@chcp 65001 >nul\r\n@${command.replaceAll('%', '%%')}\r\n`
  writeFileSync(program, isWindows ? batch : `#!/bin/sh\nexec ${command}\n`, { mode: 0o755 })

  const windows: StudioWindow[] = []
  const requests: StudioRequest[] = []
  const faults = noFaults()
  const sockets = new Set<Socket>()
  let opened = 0

  const server = createServer((socket) => {
    sockets.add(socket)
    socket.on('close', () => sockets.delete(socket)).on('error', () => {})
    const answer = serveMcp({
      windows,
      requests,
      faults,
      send: (message) => socket.write(`${JSON.stringify(message)}\n`),
      endProgram: () => socket.write('exit\n'),
    })
    // The reader passes the socket's errors on, such as that of a program that was killed.
    createInterface(socket)
      .on('line', (line) => answer(JSON.parse(line)))
      .on('error', () => {})
  })
  await new Promise<void>((resolve) => server.listen(address, resolve))

  const first = () => {
    const [window] = windows
    if (!window) throw new Error('No place is open')
    return window.place
  }

  const studio = {
    /** The program that TESSELYN_STUDIOMCP_PATH names. */
    program,
    windows,
    /** All that was asked of Studio's tools, in order. */
    requests,
    faults,

    async openPlace(options: PlaceOptions = {}): Promise<StudioWindow> {
      opened += 1
      const window = { id: `studio-${opened}`, place: await openPlace(options) }
      windows.push(window)
      return window
    },

    /** The source of a script in the first place, by a path such as "ServerScriptService.Door". */
    source: async (path: string) => (await first().ask('readScript', { side: 'Edit', path })) as string | undefined,
    /** A script that is not there yet is made. */
    setSource: (path: string, source: string) =>
      first().ask('writeScript', { side: 'Edit', path, source, className: classOfNew(path, source) }),

    /** What the Luau returned, as text. Runs in Edit unless told otherwise. */
    async run(code: string, side?: 'Edit' | 'Server' | 'Client'): Promise<string> {
      const result = await first().run(code, side)
      if (!result.ok) throw new Error(result.error)
      return result.text
    },

    /** Lets time pass in all places at once, with everything that happens in it. */
    async advance(ms: number) {
      for (const { place } of windows) await place.ask('advance', { seconds: ms / 1000 })
    },

    async close() {
      for (const { place } of windows.splice(0)) place.close()
      for (const socket of sockets) socket.destroy()
      await new Promise((resolve) => server.close(resolve))
      rmSync(folder, { recursive: true, force: true })
    },
  }
  for (const options of places) await studio.openPlace(options)
  return studio
}

export type Studio = Awaited<ReturnType<typeof startStudio>>
