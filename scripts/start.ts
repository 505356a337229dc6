// Opens Orvane. What this machine lacks is played by a stand-in, so that a first message works at once.
import { spawn } from 'node:child_process'
import { hasDisplay } from '../src/platform/chromium/programs.ts'
import { needBrowser } from './need-browser.ts'
import { needElectron } from './need-electron.ts'
import { analyserEnvironment, standInsForMissing } from './stand-ins.ts'

const ELECTRON_FLAG = '--electron'
const wantsElectron = process.argv.includes(ELECTRON_FLAG)
const args = process.argv.slice(2).filter((argument) => argument !== ELECTRON_FLAG)

async function openWindow(program: string, entry: string) {
  // An editor's terminal may have set this variable, with which Electron runs as plain Node.
  const env = { ...(await standInsForMissing()), ELECTRON_RUN_AS_NODE: undefined }
  // Ctrl+C reaches Orvane as well, which still needs the stand-ins while it ends.
  process.on('SIGINT', () => {})
  spawn(program, [entry, ...args], { stdio: 'inherit', env }).on('close', (code) => process.exit(code ?? 1))
}

if (wantsElectron && !hasDisplay()) {
  console.error(`Electron needs a display. Without ${ELECTRON_FLAG}, Orvane takes a first message off screen.`)
  process.exit(1)
}
const electron = wantsElectron ? needElectron() : undefined
if (!electron) needBrowser()
console.log('Building Orvane …')
await import('./build.ts')

if (electron) await openWindow(electron, '.')
else if (hasDisplay()) await openWindow(process.execPath, 'dist/main/chromium.js')
else {
  // The first message itself runs on stand-ins alone.
  await analyserEnvironment()
  await import('./first-message.ts')
}
