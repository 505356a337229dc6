import { once } from 'node:events'
import { chmodSync, lstatSync, mkdirSync, rmSync } from 'node:fs'
import { connect, createServer, type Socket } from 'node:net'
import { dirname } from 'node:path'
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js'
import { errorMessage } from '../../shared/outcome.ts'
import { MAX_SOCKET_PATH_BYTES } from './launcher.ts'

const PROBE_TIMEOUT_MS = 1000

/** What one outside agent works with for as long as it is connected. */
export interface ExternalSession {
  server: McpServer
  close(): Promise<void>
}

export interface SocketServerOptions {
  socketPath: string
  openSession(): Promise<ExternalSession | null>
  log?(text: string): void
  onConnections?(count: number): void
}

/** Under /tmp another user may have made the folder first, or put a link in its place. */
function makePrivateFolder(folder: string): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  const found = lstatSync(folder)
  if (!found.isDirectory() || found.uid !== process.getuid?.()) {
    throw new Error(`MCP socket folder does not belong to this user: ${folder}`)
  }
  chmodSync(folder, 0o700)
}

async function isListening(path: string): Promise<boolean> {
  const probe = connect(path)
  try {
    await once(probe, 'connect', { signal: AbortSignal.timeout(PROBE_TIMEOUT_MS) })
    return true
  } catch (cause) {
    const { code } = cause as NodeJS.ErrnoException
    if (code === 'ECONNREFUSED' || code === 'ENOENT') return false
    throw code === 'ABORT_ERR' ? new Error('Could not check the existing Orvane MCP socket.') : cause
  } finally {
    probe.destroy()
  }
}

async function removeStaleSocket(path: string): Promise<void> {
  const found = lstatSync(path, { throwIfNoEntry: false })
  if (!found) return
  if (!found.isSocket()) throw new Error('MCP socket path is occupied by a non-socket file.')
  if (await isListening(path)) throw new Error('Another Orvane MCP server is already listening.')
  rmSync(path, { force: true })
}

async function connectServer(server: McpServer, socket: Socket): Promise<void> {
  const transport = new StdioServerTransport(socket, socket)
  // The transport gives up on a line that is too long, and would leave the connection open and unread.
  transport.onclose = () => socket.destroy()
  await server.connect(transport)
  const deliver = transport.onmessage
  transport.onmessage = (message) => {
    // Clients may leave the arguments out or send null; the MCP library refuses both.
    if ('method' in message && ['tools/call', 'prompts/get'].includes(message.method) && message.params) {
      message.params.arguments ??= {}
    }
    deliver?.(message)
  }
}

/** Serves one session to each connection on a Unix-domain socket that only this user can reach. */
export async function startSocketServer({ socketPath, openSession, log, onConnections }: SocketServerOptions) {
  if (Buffer.byteLength(socketPath) > MAX_SOCKET_PATH_BYTES) throw new Error(`MCP socket path too long: ${socketPath}`)
  makePrivateFolder(dirname(socketPath))
  await removeStaleSocket(socketPath)

  /** Every open connection, with its clean-up. */
  const sockets = new Map<Socket, () => void>()
  /** Connections that have sent something: the launcher's probe never does. */
  const counted = new Set<Socket>()
  const closingSessions = new Set<Promise<unknown>>()

  function closeSession(session: ExternalSession) {
    const closing = Promise.allSettled([session.server.close(), session.close()])
    closingSessions.add(closing)
    void closing.then(() => closingSessions.delete(closing))
  }

  function accept(socket: Socket) {
    let session: ExternalSession | undefined

    function cleanUp() {
      if (!sockets.delete(socket)) return
      socket.destroy()
      if (counted.delete(socket)) onConnections?.(counted.size)
      if (session) closeSession(session)
    }

    async function serve(firstData: Buffer) {
      socket.pause()
      counted.add(socket)
      onConnections?.(counted.size)
      const opened = await openSession().catch((cause) => log?.(`[mcp] session failed: ${errorMessage(cause)}`))
      if (!opened) return cleanUp()
      if (!sockets.has(socket)) return closeSession(opened)
      session = opened
      try {
        await connectServer(session.server, socket)
      } catch (cause) {
        log?.(`[mcp] connect failed: ${errorMessage(cause)}`)
        return cleanUp()
      }
      if (!sockets.has(socket)) return
      socket.unshift(firstData)
      socket.resume()
    }

    sockets.set(socket, cleanUp)
    socket.on('close', cleanUp).on('error', cleanUp).once('data', serve)
  }

  const server = createServer(accept).listen(socketPath)
  await once(server, 'listening')
  chmodSync(socketPath, 0o600)
  server.on('error', (error) => log?.(`[mcp] socket error: ${error.message}`))
  log?.(`[mcp] listening on ${socketPath}`)

  async function close() {
    for (const cleanUp of sockets.values()) cleanUp()
    // Node removes the socket file itself.
    await new Promise((resolve) => server.close(resolve))
    await Promise.all(closingSessions)
  }

  let closing: Promise<void> | undefined
  return {
    connections: () => counted.size,
    close() {
      closing ??= close()
      return closing
    },
  }
}

export type SocketServer = Awaited<ReturnType<typeof startSocketServer>>
