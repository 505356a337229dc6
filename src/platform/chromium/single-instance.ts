import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { rmSync, statSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'

/** An application that listens but does not answer for so long is busy, not dead. */
const ANSWER_WITHIN_MS = 5000
/** No application takes so long to end. */
const END_WITHIN_MS = 60_000

/**
 * Hands a command line to the application behind the socket. Ends with 1 when there is none. One that is ending says so
 * with a word, and is gone when the connection breaks. The command line ends with a line break, because on Windows a
 * connection that is closed for writing can no longer be read.
 */
const HAND_OVER = `
  const socket = require('node:net').connect(process.argv[1], () => socket.write(process.argv[2] + '\\n'))
  const timer = setTimeout(() => process.exit(0), ${ANSWER_WITHIN_MS})
  let isEnding = false
  socket.on('data', () => {
    isEnding = true
    clearTimeout(timer)
  })
  socket.on('error', () => process.exit(1))
  socket.on('close', () => process.exit(isEnding ? 1 : 0))
`

/** Longer paths are cut by the system, so that two folders could share one socket. */
const MAX_SOCKET_PATH = 100

/** Windows has a named pipe instead, which disappears with the process that listens on it. */
const hasSocketFile = process.platform !== 'win32'

const socketIn = (dataFolder: string) =>
  hasSocketFile
    ? join(dataFolder, 'instance.sock')
    : `\\\\.\\pipe\\orvane-${createHash('sha256').update(dataFolder).digest('hex')}`

/** Tells one socket file from the next. */
const ageOf = (socket: string) => (hasSocketFile ? statSync(socket, { throwIfNoEntry: false })?.ctimeMs : undefined)

/**
 * True for the first application on this data folder, which then hears the command line of every later one. A later
 * one gets false as soon as the first has it, or waits for the first one's end and takes its place. The socket of a
 * process that died is taken over.
 */
export function takeSingleInstance(
  dataFolder: string,
  commandLine: readonly string[],
  hearSecond: (commandLine: string[]) => { waits: boolean },
): boolean {
  const socket = socketIn(dataFolder)
  if (hasSocketFile && socket.length > MAX_SOCKET_PATH) {
    console.warn('[app] The path of the data folder is too long to recognise a second launch.', { dataFolder })
    return true
  }

  function listen(): boolean {
    const server = createServer((launch) => {
      const broken = (cause: unknown) => console.warn('[app] A second launch broke off.', { cause })
      let sent = ''
      // The other launch may be ended at any time. Without a listener, that error would end this application.
      launch.on('error', broken)
      launch.setEncoding('utf8').on('data', (part) => {
        sent += part
        if (!sent.endsWith('\n')) return
        try {
          const { waits } = hearSecond(JSON.parse(sent))
          if (waits) launch.write('ending')
          else launch.end()
        } catch (cause) {
          broken(cause)
          launch.destroy()
        }
      })
    })
    // An address that is taken needs no handling: `listening` is false at once.
    server.on('error', () => {})
    server.listen(socket)
    if (server.listening) process.once('exit', () => server.close())
    return server.listening
  }

  if (listen()) return true
  const foundAge = ageOf(socket)
  const { status } = spawnSync(process.execPath, ['-e', HAND_OVER, socket, JSON.stringify(commandLine)], {
    timeout: END_WITHIN_MS,
  })
  if (status !== 1) return false
  // Another launch may have replaced the dead socket with its own in the meantime.
  if (foundAge !== undefined && ageOf(socket) === foundAge) rmSync(socket, { force: true })
  return listen()
}
