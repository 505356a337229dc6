import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

const LINUX = [
  'google-chrome',
  'google-chrome-stable',
  'chromium',
  'chromium-browser',
  'microsoft-edge',
  'microsoft-edge-stable',
]
const MAC = ['Google Chrome', 'Chromium', 'Microsoft Edge']
const WINDOWS = ['Google\\Chrome\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe']

function candidates(env: NodeJS.ProcessEnv, platform: string): string[] {
  if (platform === 'darwin') {
    const folders = ['/Applications', join(env.HOME ?? '', 'Applications')]
    return folders.flatMap((folder) => MAC.map((name) => join(folder, `${name}.app/Contents/MacOS/${name}`)))
  }
  if (platform === 'win32') {
    const folders = [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA]
    return folders.flatMap((folder) => (folder ? WINDOWS.map((name) => join(folder, name)) : []))
  }
  return (env.PATH ?? '').split(delimiter).flatMap((folder) => LINUX.map((name) => join(folder, name)))
}

/** The program of an installed Chrome, Chromium or Edge; `TESSELYN_BROWSER` names another. */
export function findBrowser(env = process.env, platform: string = process.platform): string | undefined {
  if (env.TESSELYN_BROWSER) return env.TESSELYN_BROWSER
  return candidates(env, platform).find((path) => {
    try {
      accessSync(path, constants.X_OK)
      return true
    } catch {
      return false
    }
  })
}
