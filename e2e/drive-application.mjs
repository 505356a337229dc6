// Loaded into the application before its own code, with `--import`. Neither a wrapper script around the browser nor
// SIGTERM would work on Windows.
import childProcess from 'node:child_process'
import { syncBuiltinESMExports } from 'node:module'

// The browser also opens a port, by which the test drives the window.
const { spawn } = childProcess
childProcess.spawn = (program, args, ...rest) => {
  const isBrowser = Array.isArray(args) && args.includes('--remote-debugging-pipe')
  return spawn(program, isBrowser ? ['--remote-debugging-port=0', ...args] : args, ...rest)
}
syncBuiltinESMExports()

// A signal's name, sent as a message, arrives as that signal.
if (process.channel) {
  process.on('message', (signal) => process.emit(signal))
  process.channel.unref()
}
