// Runs Orvane for its developers: the page comes fresh from Vite, the main process is built once.

import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { createServer } from 'vite'
import { readRecordSync, replaceFileSync } from '../src/main/stores/small-files.ts'
import { hasDisplay } from '../src/platform/chromium/programs.ts'
import { openDataFolder, userDataFolder } from '../src/platform/data-folder.ts'
import { needBrowser } from './need-browser.ts'
import { standInsForMissing } from './stand-ins.ts'

/**
 * The development form refuses runs that no backend meters, unless this switch sends them over the developer's own
 * key. To try metered runs, set it to false in that file. The packaged form ignores it.
 */
function preferOwnKey() {
  const path = join(openDataFolder(userDataFolder()).path, 'provider-config.json')
  replaceFileSync(path, JSON.stringify({ preferLocalApiKey: true, ...readRecordSync(path) }))
}

needBrowser()
preferOwnKey()
console.log('Building Orvane, serving its page …')
await import('./build.ts')
// The build has set it to production, in which a changed view takes the whole page with it.
process.env.NODE_ENV = 'development'
const server = await createServer()
await server.listen()

if (!hasDisplay()) console.log('No display here: the window opens off screen.')
const env = { ...(await standInsForMissing()), ORVANE_PAGE_SERVER: server.resolvedUrls?.local[0] }
// Ctrl+C reaches Orvane as well, which still needs the stand-ins while it ends.
process.on('SIGINT', () => {})
spawn(process.execPath, ['dist/main/chromium.js', ...process.argv.slice(2)], { stdio: 'inherit', env }).on(
  'close',
  async (code) => {
    await server.close()
    process.exit(code ?? 1)
  },
)
