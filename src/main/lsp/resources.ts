import { existsSync } from 'node:fs'
import { join } from 'node:path'

/** The files of one installation of luau-lsp. */
export const luauLspFiles = (dir: string, platform: string = process.platform) => ({
  binPath: join(dir, platform === 'win32' ? 'luau-lsp.exe' : 'luau-lsp'),
  /** What Luau knows of Roblox's classes. */
  definitionsPath: join(dir, 'globalTypes.None.d.luau'),
  documentationPath: join(dir, 'en-us.json'),
})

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
  const holder = folders.find((folder) => exists(luauLspFiles(folder, platform).binPath))
  const dir = holder ?? folders[0] ?? ''
  return { dir, ...luauLspFiles(dir, platform), found: holder !== undefined }
}
