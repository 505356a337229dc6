/*
 * Prepares the environment in which Orvane is launched. It looks for the Luau analyser, a model
 * key and the Studio program in turn, and for what is missing it names or starts a replacement
 * whose folder, address or program goes into an environment variable. The result is a new object,
 * so process.env itself stays unchanged and the caller must hand the result to the program it
 * spawns. The analyser's part can also run alone, for its download.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import { resolveProviderEnv } from '../src/main/agent/runtime/provider-env.ts'
import { loadDotenv } from '../src/main/app/dotenv.ts'
import { resolveLuauLspResources } from '../src/main/lsp/resources.ts'
import { resolveStudioMcpCommand } from '../src/main/studio/locate.ts'
import { userDataFolder } from '../src/platform/data-folder.ts'
import { startModel } from '../stand-ins/model/model.ts'
import { welcome } from '../stand-ins/model/welcome.ts'
import { startStudio } from '../stand-ins/studio/start-studio.ts'
import { needAnalyser } from './need-analyser.ts'

function hasModelKey(): boolean {
  if (resolveProviderEnv(loadDotenv('.env')).authToken) return true
  // The stored file is searched as text, not parsed. The pattern has no closing quote, so a field
  // whose name merely begins with apiKey counts too.
  const stored = join(userDataFolder(), 'provider-config.json')
  return existsSync(stored) && readFileSync(stored, 'utf8').includes('"apiKey')
}

/** Downloads the Luau analyser unless the user has named their own. Returns the stand-in's setting when there is none. */
export async function analyserEnvironment(): Promise<NodeJS.ProcessEnv> {
  // A function rather than a value, because the download below can change the answer: the last
  // call must look again.
  const locate = () => resolveLuauLspResources({ applicationFolder: process.cwd() })
  const { TESSELYN_LUAU_LSP_DIR: chosen } = process.env
  // The user's folder counts only if the analyser is found in that very folder. Resolving both
  // sides makes a relative and an absolute spelling equal.
  const hasOwn = chosen && locate().found && resolve(locate().dir) === resolve(chosen)
  const download = hasOwn ? undefined : await needAnalyser()
  // With the user's own analyser `download` is undefined, which is not `false`, so this branch is
  // passed over.
  if (download?.ok === false) {
    console.log(`The Luau analyser could not be downloaded (${download.error}): a stand-in checks syntax only.`)
    return { TESSELYN_LUAU_LSP_DIR: resolve('stand-ins/luau-lsp') }
  }
  const { lacksDefinitions, definitionsPath } = locate()
  if (lacksDefinitions) console.log(`${definitionsPath} is missing: the Luau analyser cannot check Roblox's types.`)
  return {}
}

/**
 * Starts a stand-in for each program that this machine lacks, so that a first message works at once. Returns the
 * environment in which Orvane finds them.
 */
export async function standInsForMissing(): Promise<NodeJS.ProcessEnv> {
  // The analyser's setting is spread last so that it wins over an inherited variable of the same
  // name.
  const env: NodeJS.ProcessEnv = { ...process.env, ...(await analyserEnvironment()) }
  if (!hasModelKey()) {
    console.log('No model key found: a stand-in model answers. For a real one add a key in Settings → Advanced.')
    const model = await startModel()
    // The welcome is set before the address is handed on, so the first request already meets it.
    model.answerWith(welcome)
    env.ORVANE_FALLBACK_MODEL_URL = model.url
  }
  if (!resolveStudioMcpCommand().found) {
    console.log('No Roblox Studio found: a stand-in with a small place takes its part.')
    env.TESSELYN_STUDIOMCP_PATH = (await startStudio()).program
  }
  return env
}
