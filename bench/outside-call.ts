// What an outside agent pays for a read: through launcher, socket and session, beside the same tool in-process.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { createTestCore } from '../src/main/outside-mcp/core-fixture.ts'
import { orvaneEntry, socketPath } from '../src/main/outside-mcp/launcher.ts'
import { openExternalSession } from '../src/main/outside-mcp/session.ts'
import { startSocketServer } from '../src/main/outside-mcp/socket-server.ts'
import { connectTools } from '../src/main/tools/tool-fixture.ts'
import { startStudio } from '../stand-ins/studio/start-studio.ts'
import { median } from './compare.ts'

const ROUNDS = 500
const AIM_MS = 2
/**
 * Both ways send this same read. The outside client takes the object whole, the tools in-process
 * take its two parts.
 */
const READ = { name: 'script_read', arguments: { target_file: 'game.ServerScriptService.CoinPickup' } }

const dataFolder = mkdtempSync(join(tmpdir(), 'orvane-bench-'))
const studio = await startStudio()
const core = createTestCore(dataFolder, studio.program)
const { placeId } = await core.link.connect()
// The core has a Studio only after connect. The check also tells the compiler that it is there.
if (!core.state.studio) throw new Error('Studio is not connected')
/**
 * The tools in-process are bound to the place that has just been connected.
 */
const inProcess = await connectTools(core.state.studio, { context: { windowId: placeId } })

/**
 * Has to listen before the outside client connects, because the launcher reaches the core through
 * this socket. Both sides derive its path from the same data folder.
 */
const server = await startSocketServer({
  socketPath: socketPath(dataFolder),
  openSession: () => openExternalSession(core, { gate: () => undefined }),
})
const outside = new Client({ name: 'bench', version: '1' })
// The transport starts the launcher as a process of its own. That happens once, here, so the
// figures hold calls only and no start.
await outside.connect(new StdioClientTransport(orvaneEntry(dataFolder, false)))

async function time(read: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  const result = await read()
  const ms = performance.now() - start
  // A tool that fails over MCP may answer with an error as its result and throw nothing. Looking
  // for a word from the script makes sure that it was really read, and the clock has stopped by
  // then.
  if (!JSON.stringify(result).includes('COIN_VALUE')) throw new Error(`Not read: ${JSON.stringify(result)}`)
  return ms
}

try {
  const outsideTimes: number[] = []
  const inProcessTimes: number[] = []
  // The two take turns, so that a slow moment of the machine falls on both.
  for (let round = 0; round < ROUNDS; round += 1) {
    inProcessTimes.push(await time(() => inProcess.call(READ.name, READ.arguments)))
    outsideTimes.push(await time(() => outside.callTool(READ)))
  }
  // The aim is a difference and not a ratio: 3.40 ms outside against 2.10 ms in-process is 1.30 ms
  // more, which meets an aim of 2.
  const [outsideMs, inProcessMs] = [median(outsideTimes), median(inProcessTimes)]
  console.log(
    `A read through launcher and socket: ${(outsideMs - inProcessMs).toFixed(2)} ms more (aim: at most ${AIM_MS}), ${outsideMs.toFixed(2)} ms against ${inProcessMs.toFixed(2)} ms`,
  )
} finally {
  // The ways in close first, then the clients and the core's link, then the Studio they talked to.
  // The folder goes last.
  await server.close()
  await Promise.all([outside.close(), core.link.close()])
  await studio.close()
  rmSync(dataFolder, { recursive: true })
}
