// Opens Orvane. What this machine lacks is played by a stand-in, so that a first message works at once.
import { spawn } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { hasDisplay } from '../src/platform/chromium/programs.ts'
import { needBrowser } from './need-browser.ts'
import { standInsForMissing } from './stand-ins.ts'

/** Electron's program, where its download was possible. Importing the package would try the download again. */
function electronProgram(): string | undefined {
  const folder = 'node_modules/electron'
  if (!existsSync(join(folder, 'path.txt'))) return
  const program = join(folder, 'dist', readFileSync(join(folder, 'path.txt'), 'utf8'))
  return existsSync(program) ? program : undefined
}

async function openWindow() {
  const env = await standInsForMissing()
  const electron = electronProgram()
  const program = electron ? [electron, '.'] : [process.execPath, 'dist/main/chromium.js']
  const [command = '', ...args] = [...program, ...process.argv.slice(2)]
  // Ctrl+C reaches Orvane as well, which still needs the stand-ins while it ends.
  process.on('SIGINT', () => {})
  spawn(command, args, { stdio: 'inherit', env }).on('close', (code) => process.exit(code ?? 1))
}

if (!electronProgram()) needBrowser()
console.log('Building Orvane …')
await import('./build.ts')
if (hasDisplay()) await openWindow()
else await import('./first-message.ts')
