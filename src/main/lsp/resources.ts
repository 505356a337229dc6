import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'

/** The files of one installation of luau-lsp. */
export const luauLspFiles = (dir: string, platform: string = process.platform) => ({
  binPath: join(dir, platform === 'win32' ? 'luau-lsp.exe' : 'luau-lsp'),
  /** What Luau knows of Roblox's classes. */
  definitionsPath: join(dir, 'globalTypes.None.d.luau'),
  documentationPath: join(dir, 'en-us.json'),
})

/** An analyser written for Node may take the program's place, such as the syntax-only one of `npm start`. */
const SCRIPT_NAME = 'luau-lsp.mjs'

export const isNodeScript = (binPath: string): boolean => binPath.endsWith(SCRIPT_NAME)

interface Machine {
  env?: NodeJS.ProcessEnv
  platform?: string
  exists?(path: string): boolean
  resourcesPath?: string
  applicationFolder?: string
}

export interface LuauLspResources extends ReturnType<typeof luauLspFiles> {
  dir: string
  found: boolean
  /** The program then still finds syntax errors, but knows nothing of Roblox. */
  lacksDefinitions: boolean
}

/** The Luau analyser: where the user's setting says, else beside the application. Never in the working folder. */
export function resolveLuauLspResources({
  env = process.env,
  platform = process.platform,
  exists = existsSync,
  resourcesPath = (process as { resourcesPath?: string }).resourcesPath,
  applicationFolder = join(import.meta.dirname, '..', '..'),
}: Machine = {}): LuauLspResources {
  const folders = [
    env.TESSELYN_LUAU_LSP_DIR || undefined,
    ...[resourcesPath, applicationFolder].map((folder) => folder && join(folder, 'resources', 'luau-lsp')),
  ].filter((folder) => folder !== undefined)
  const binPath = folders
    .flatMap((folder) => [luauLspFiles(folder, platform).binPath, join(folder, SCRIPT_NAME)])
    .find((path) => exists(path))
  const dir = binPath ? dirname(binPath) : (folders[0] ?? '')
  const files = luauLspFiles(dir, platform)
  return {
    dir,
    ...files,
    binPath: binPath ?? files.binPath,
    found: binPath !== undefined,
    lacksDefinitions: binPath === files.binPath && !exists(files.definitionsPath),
  }
}
