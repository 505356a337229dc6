// Loaded into the application before its own code, with `--import`. Neither a wrapper script around the browser nor
// SIGTERM would work on Windows.
import childProcess from 'node:child_process'
import { existsSync } from 'node:fs'
import fsPromises from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'

// The browser also opens a port, by which the test drives the window.
const { spawn } = childProcess
childProcess.spawn = (program, args, ...rest) => {
  const isBrowser = Array.isArray(args) && args.includes('--remote-debugging-pipe')
  return spawn(program, isBrowser ? ['--remote-debugging-port=0', ...args] : args, ...rest)
}

// A file beside which a file "<name>.held" lies is refused, as Windows does while another program has it open.
for (const name of ['readFile', 'copyFile', 'rename']) {
  const operation = fsPromises[name]
  fsPromises[name] = async (...args) => {
    const held = args.find((arg) => typeof arg === 'string' && existsSync(`${arg}.held`))
    if (held) throw Object.assign(new Error(`EBUSY: ${held} is locked`), { code: 'EBUSY' })
    return operation(...args)
  }
}
syncBuiltinESMExports()

// A signal's name, sent as a message, arrives as that signal.
if (process.channel) {
  process.on('message', (signal) => process.emit(signal))
  process.channel.unref()
}
