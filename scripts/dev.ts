// Runs Orvane for whoever works on it: the page comes fresh from Vite, the main process is built once.
import { spawn } from 'node:child_process'
import { createServer } from 'vite'
import { needBrowser } from './need-browser.ts'

needBrowser()
console.log('Building Orvane, serving its page …')
await import('./build.ts')
const server = await createServer()
await server.listen()

const env = { ...process.env, ORVANE_PAGE_SERVER: server.resolvedUrls?.local[0] }
spawn(process.execPath, ['dist/main/chromium.js', ...process.argv.slice(2)], { stdio: 'inherit', env }).on(
  'close',
  async (code) => {
    await server.close()
    process.exit(code ?? 1)
  },
)
