/** Plays Roblox Studio: opens places and offers them through an MCP program, as Studio does. */

import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { noFaults } from './faults.ts'
import { type StudioRequest, serveMcp } from './mcp-session.ts'
import { openPlace, type PlaceOptions, type StudioWindow } from './place.ts'
import { defaultForm, type ServerForm } from './server-form.ts'
import { starterPlace } from './starter-place.ts'

export interface StudioOptions {
  /** The places that are open at first, each in a window of its own: the starter place when left out. */
  places?: PlaceOptions[]
  /** How the MCP server behaves. */
  server?: ServerForm
}

const MCP_PROGRAM = join(import.meta.dirname, 'studio-mcp.mjs')

/** What such a script is most likely meant to be. */
function classOfNew(path: string, source: string): string {
  if (/^return\b/m.test(source)) return 'ModuleScript'
  return /^(?:game\.)?Starter|^(?:game\.)?ReplicatedFirst/.test(path) ? 'LocalScript' : 'Script'
}

export async function startStudio({ places = [starterPlace()], server: form = defaultForm() }: StudioOptions = {}) {
  // A user's folder may have these characters, which a command interpreter reads as syntax.
  const folder = mkdtempSync(join(tmpdir(), 'studio (a&b) '))
  const isWindows = process.platform === 'win32'
  const address = isWindows ? `\\\\.\\pipe\\${folder.split('\\').at(-1)}` : join(folder, 'socket')
  const program = join(folder, isWindows ? 'StudioMCP.cmd' : 'StudioMCP')
  const command = `"${process.execPath}" "${MCP_PROGRAM}" "${address}" ${form}`
  // Code page 65001 makes cmd.exe read the paths as UTF-8.
  const batch = `@chcp 65001 >nul\r\n@${command.replaceAll('%', '%%')}\r\n`
  writeFileSync(program, isWindows ? batch : `#!/bin/sh\nexec ${command}\n`, { mode: 0o755 })

  const windows: StudioWindow[] = []
  const startPages: string[] = []
  const requests: StudioRequest[] = []
  const faults = noFaults()
  const sessions = new Map<Socket, ReturnType<typeof serveMcp>>()
  let opened = 0
  let programEndedAt = 0

  const server = createServer((socket) => {
    const session = serveMcp({
      form,
      windows,
      startPages,
      requests,
      faults,
      otherEndedAt: () => programEndedAt,
      send: (message) => socket.write(`${JSON.stringify(message)}\n`),
      endProgram: () => socket.write('exit\n'),
    })
    sessions.set(socket, session)
    socket
      .on('close', () => {
        sessions.delete(socket)
        programEndedAt = Date.now()
      })
      .on('error', () => {})
    // The reader passes the socket's errors on, such as that of a program that was killed.
    createInterface(socket)
      .on('line', (line) => session.answer(JSON.parse(line)))
      .on('error', () => {})
  })
  await new Promise<void>((resolve) => server.listen(address, resolve))

  const first = () => {
    const [window] = windows
    if (!window) throw new Error('No place is open')
    return window.place
  }

  const announceTools = () => {
    for (const session of sessions.values()) session.announceTools()
  }

  const nextId = () => {
    opened += 1
    return `studio-${opened}`
  }

  const studio = {
    /** The program that TESSELYN_STUDIOMCP_PATH names. */
    program,
    windows,
    /** All that was asked of Studio's tools, in order. */
    requests,
    faults,

    async openPlace(options: PlaceOptions = {}): Promise<StudioWindow> {
      const window = { id: nextId(), place: await openPlace(options) }
      windows.push(window)
      announceTools()
      return window
    },

    /** Opens a window without a place. */
    openStartPage() {
      const id = nextId()
      startPages.push(id)
      return id
    },

    /** Closes a window, with all that was in its place. Studio has ended once there is none. */
    closeWindow(id: string) {
      const index = windows.findIndex((window) => window.id === id)
      if (index >= 0) for (const { place } of windows.splice(index, 1)) place.close()
      else startPages.splice(startPages.indexOf(id), 1)
      announceTools()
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

    /** Presses Ctrl+Z in the first place: takes back what the last "execute_luau" moved or took out there. */
    undo: () => first().ask('undo'),

    /** Lets time pass in all places at once, with everything that happens in it. */
    async advance(ms: number) {
      for (const { place } of windows) await place.ask('advance', { seconds: ms / 1000 })
    },

    async close() {
      for (const { place } of windows.splice(0)) place.close()
      for (const socket of sessions.keys()) socket.destroy()
      await new Promise((resolve) => server.close(resolve))
      rmSync(folder, { recursive: true, force: true })
    },
  }
  for (const options of places) await studio.openPlace(options)
  return studio
}

export type Studio = Awaited<ReturnType<typeof startStudio>>
