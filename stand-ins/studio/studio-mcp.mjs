/**
 * The program that an application starts to talk to Studio: MCP on its standard streams, passed on to the Studio whose
 * address it is given. It holds nothing itself, so it may end and start again while the place lives on. Plain
 * JavaScript without libraries, because it starts with every connection.
 */

import { connect } from 'node:net'
import { createInterface } from 'node:readline'

const [address = '', form] = process.argv.slice(2)
let studio

const say = (message) => process.stdout.write(`${JSON.stringify({ jsonrpc: '2.0', ...message })}\n`)

/** The open connection to Studio, or nothing when no Studio runs. */
function reach() {
  studio ??= new Promise((resolve) => {
    const socket = connect(address, () => resolve(socket))
    socket.on('error', () => resolve(undefined))
    socket.on('close', () => {
      studio = undefined
    })
    createInterface(socket)
      .on('line', (line) => {
        if (line === 'exit') process.exit(1)
        process.stdout.write(`${line}\n`)
      })
      .on('error', () => {})
  })
  return studio
}

const NO_STUDIO =
  form === 'older'
    ? 'Unable to find an active Studio instance'
    : 'Unable to reach Roblox Studio right now. Ask the user to confirm Studio is open.'

const withoutStudio = {
  'tools/list': { tools: [] },
  'tools/call': { isError: true, content: [{ type: 'text', text: NO_STUDIO }] },
}

createInterface(process.stdin)
  .on('line', async (line) => {
    const { id, method, params } = JSON.parse(line)
    if (method === 'initialize') {
      const protocolVersion = params.protocolVersion === '2024-11-05' ? params.protocolVersion : '2025-06-18'
      const serverInfo = { name: 'RobloxStudio', version: '1.0.0' }
      say({ id, result: { protocolVersion, capabilities: { tools: { listChanged: true } }, serverInfo } })
    } else if (method === 'notifications/initialized') {
      // Studio announces its tools only to a program that has reached it.
      await reach()
    } else if (method === 'ping') {
      say({ id, result: {} })
    } else if (id !== undefined) {
      const socket = await reach()
      if (socket) socket.write(`${line}\n`)
      else say({ id, result: withoutStudio[method] })
    }
  })
  .on('close', () => process.exit())
