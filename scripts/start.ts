// Opens Orvane. What this machine lacks is played by a stand-in, so that a first message works at once.
import { spawn } from 'node:child_process'
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { resolveProviderEnv } from '../src/main/agent/provider-env.ts'
import { loadDotenv, resolveDotenvPath } from '../src/main/app/dotenv.ts'
import { resolveLuauLspResources } from '../src/main/lsp/resources.ts'
import { resolveStudioMcpCommand } from '../src/main/studio/locate.ts'
import { hasDisplay } from '../src/platform/chromium/programs.ts'
import { appDataFolder } from '../src/platform/data-folder.ts'
import { startModel } from '../stand-ins/model/model.ts'
import { welcome } from '../stand-ins/model/welcome.ts'
import { startStudio } from '../stand-ins/studio/start-studio.ts'
import { needBrowser } from './need-browser.ts'

/** Electron's program, where its download was possible. Importing the package would try the download again. */
function electronProgram(): string | undefined {
  const folder = 'node_modules/electron'
  if (!existsSync(join(folder, 'path.txt'))) return
  const program = join(folder, 'dist', readFileSync(join(folder, 'path.txt'), 'utf8'))
  return existsSync(program) ? program : undefined
}

function hasModelKey(): boolean {
  if (resolveProviderEnv(loadDotenv(resolveDotenvPath(process.cwd()))).authToken) return true
  const stored = join(appDataFolder(), 'Orvane', 'provider-config.json')
  return existsSync(stored) && readFileSync(stored, 'utf8').includes('"apiKey')
}

async function openWindow() {
  const env = { ...process.env }
  if (!hasModelKey()) {
    console.log('No model key found: a stand-in model answers. For a real one set ANTHROPIC_AUTH_TOKEN in .env.')
    const model = await startModel()
    model.answerWith(welcome)
    Object.assign(env, { ANTHROPIC_BASE_URL: model.url, ANTHROPIC_AUTH_TOKEN: 'stand-in' })
  }
  if (!resolveStudioMcpCommand().found) {
    console.log('No Roblox Studio found: a stand-in with a small place takes its part.')
    env.TESSELYN_STUDIOMCP_PATH = (await startStudio()).program
  }
  if (!resolveLuauLspResources().found) env.TESSELYN_LUAU_LSP_DIR = join(process.cwd(), 'stand-ins/luau-lsp')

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
