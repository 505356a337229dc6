/*
 * Exercises the socket server over real Unix sockets, with real child processes for the launcher
 * and for a crash. `serve` starts a server whose sessions offer one `greet` tool and the prompts,
 * and records connection counts and session openings and closings for the tests to compare.
 * `rawClient` writes JSON lines straight to the socket, so a test can send what a proper MCP
 * client would not.
 */
import { spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, statSync, symlinkSync, writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { dirname, join } from 'node:path'
import { createInterface } from 'node:readline'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js'
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { expect, onTestFinished, test, vi } from 'vitest'
import { testDataFolder } from '../stores/data-folder-fixture.ts'
import { offerTool } from '../tools/tool.ts'
import { textResult } from '../tools/tool-result.ts'
import { orvaneEntry, socketPath } from './launcher.ts'
import { offerPrompts } from './prompts.ts'
import { startSocketServer } from './socket-server.ts'

const data = testDataFolder()
const path = () => socketPath(data.path())

async function serve(beforeOpen: () => Promise<unknown> = async () => {}) {
  // Holds every reported count in order: `[1, 0]` means that one client came and left.
  const counts: number[] = []
  const sessions = { opened: 0, closed: 0 }
  const server = await startSocketServer({
    socketPath: path(),
    onConnections: (count) => counts.push(count),
    async openSession() {
      // Runs before `opened` goes up, so a pending promise holds the session back and a rejection
      // leaves the tally as it was.
      await beforeOpen()
      sessions.opened += 1
      const mcp = new McpServer({ name: 'orvane', version: '1' })
      offerTool(mcp, 'greet', { description: '', input: {}, run: () => textResult('Hello') })
      offerPrompts(mcp)
      return {
        server: mcp,
        async close() {
          sessions.closed += 1
        },
      }
    },
  })
  // A test may close the server itself as well, since a second `close` returns the first one's
  // promise.
  onTestFinished(server.close)
  return { server, counts, sessions }
}

function rawClient() {
  // Without a listener, an error from a connection the server drops in mid-write would be thrown
  // and fail the run.
  const socket = connect(path()).on('error', () => {})
  const lines = createInterface(socket).on('error', () => {})
  return {
    socket,
    closed: new Promise((resolve) => socket.on('close', resolve)),
    // The next line to arrive is taken as the answer and the id is always 1, so ask one question
    // at a time on a connection.
    async ask(method: string, params?: object) {
      socket.write(`${JSON.stringify({ jsonrpc: '2.0', id: 1, method, params })}\n`)
      return JSON.parse((await once(lines, 'line'))[0])
    },
  }
}

test('a client reaches its session through the launcher, whose probe is not counted', async () => {
  const { server, counts, sessions } = await serve()
  const client = new Client({ name: 'test', version: '1' })
  await client.connect(new StdioClientTransport(orvaneEntry(data.path(), false)))
  expect(await client.callTool({ name: 'greet' })).toEqual(textResult('Hello'))
  // The mask drops the file type bits and leaves the permissions: folder first, then socket.
  expect([dirname(path()), path()].map((file) => statSync(file).mode & 0o777)).toEqual([0o700, 0o600])

  // Waits for the sessions to finish closing, so the tallies below need no polling.
  await server.close()
  expect([counts, sessions, existsSync(path())]).toEqual([[1, 0], { opened: 1, closed: 1 }, false])
  await client.close()
})

test('without the application the launcher says what to do', () => {
  const { command, args, env } = orvaneEntry(data.path(), false)
  expect(spawnSync(command, args, { env, encoding: 'utf8' })).toMatchObject({
    status: 1,
    stderr: 'Orvane is not running. Open the Orvane app, then restart this MCP server.\n',
  })
})

test('rubbish and an endless line harm no other session', async () => {
  const { server } = await serve()
  const [good, sloppy, endless] = [rawClient(), rawClient(), rawClient()]
  await good.ask('ping')
  // Four bad lines: bytes that are not JSON, a cut-off object, then `null` and `[]`, which parse
  // but are no messages. The error reply that follows shows that the connection is still being
  // read.
  sloppy.socket.write(Buffer.from([0, 255, 10, ...Buffer.from('{"jsonrpc":\nnull\n[]\n')]))
  expect(await sloppy.ask('tools/call')).toHaveProperty('error')
  // 11 MiB without a line break makes the transport give up, and its `onclose` then destroys the
  // socket.
  endless.socket.write(Buffer.alloc(11 * 1024 * 1024, 'x'))
  await endless.closed
  await vi.waitFor(() => expect(server.connections()).toBe(2))

  // `arguments: null` here, and no `arguments` in the prompt request below, both reach the library
  // as `{}`.
  expect(await good.ask('tools/call', { name: 'greet', arguments: null })).toMatchObject({
    result: textResult('Hello'),
  })
  const { result } = await good.ask('prompts/get', { name: 'build_game' })
  expect(result.messages[0].content.text).toMatch(/^Build a game in the open Studio place\./)
})

test('a session that opens after its client has left is closed, and one that fails drops the client', async () => {
  // Each call of `beforeOpen` puts its own resolver here, so the test decides when the session
  // opens.
  let open = () => {}
  const beforeOpen = vi.fn(() => new Promise<void>((resolve) => (open = resolve)))
  const { counts, sessions } = await serve(beforeOpen)
  // Some data has to be sent, because a session is opened only on the first bytes.
  rawClient().socket.end('{}\n')
  await vi.waitFor(() => expect(counts).toEqual([1, 0]))
  // The client is already gone, so the new session is closed without ever being connected.
  open()
  await vi.waitFor(() => expect(sessions).toEqual({ opened: 1, closed: 1 }))

  beforeOpen.mockRejectedValue(new Error('no Studio'))
  const refused = rawClient()
  refused.socket.write('{}\n')
  await refused.closed
  expect(counts).toEqual([1, 0, 1, 0])
})

test('the socket that a crash left behind is replaced', async () => {
  // Made with loose permissions, so the 0700 expected at the end must come from the server's own
  // `chmod`.
  mkdirSync(dirname(path()), { mode: 0o777 })
  // SIGKILL gives Node no chance to remove the socket file.
  const crash = `require('net').createServer().listen(process.argv[1], () => process.kill(process.pid, 'SIGKILL'))`
  spawnSync(process.execPath, ['-e', crash, path()])
  expect(statSync(path()).isSocket()).toBe(true)
  await serve()
  expect(await rawClient().ask('ping')).toHaveProperty('result')
  expect(statSync(dirname(path())).mode & 0o777).toBe(0o700)
})

test("another file in the socket's place, or a link in its folder's, is left alone", async () => {
  // The link leads to a real folder, but the check looks at the link itself and refuses it.
  symlinkSync(data.path(), dirname(path()))
  await expect(serve()).rejects.toThrow('does not belong to this user')
  const file = join(data.path(), 'notes')
  writeFileSync(file, 'mine')
  await expect(startSocketServer({ socketPath: file, openSession: async () => null })).rejects.toThrow(
    'non-socket file',
  )
  expect(await data.text('notes')).toBe('mine')
})

test('a socket path of more than 103 bytes moves to /tmp', () => {
  // `é` takes two bytes: 1 + 86 + 16 for `/mcp/orvane.sock` makes exactly 103, though only 60
  // characters. One more `x` makes 104 and moves the socket.
  const longest = `/${'é'.repeat(43)}`
  expect(socketPath(longest)).toBe(`${longest}/mcp/orvane.sock`)
  expect(socketPath(`${longest}x`)).toMatch(/^\/tmp\/orvane-\d+-[0-9a-f]{8}\/orvane\.sock$/)
})
