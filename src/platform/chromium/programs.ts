/*
 * Finds the program of a browser on this machine and tells whether there is a display to show it
 * on. Each system has its own candidate paths, tried in order until one passes the access check.
 */
import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'

function firstProgram(paths: string[]): string | undefined {
  return paths.find((path) => {
    try {
      // Throws for a path that is missing or may not be executed, which the catch turns into a
      // step to the next candidate.
      accessSync(path, constants.X_OK)
      return true
    } catch {
      return false
    }
  })
}

/**
 * Folders outrank names: the folders a and b with the names x and y are tried as a/x, a/y, b/x,
 * b/y.
 */
export const findOnPath = (names: string[], path = process.env.PATH ?? ''): string | undefined =>
  firstProgram(path.split(delimiter).flatMap((folder) => names.map((name) => join(folder, name))))

const MAC = ['Google Chrome', 'Chromium', 'Microsoft Edge']
const WINDOWS = ['Google\\Chrome\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe']
const LINUX = [
  'google-chrome',
  'google-chrome-stable',
  'chromium',
  'chromium-browser',
  'microsoft-edge',
  'microsoft-edge-stable',
]

/** The program of an installed Chrome, Chromium or Edge; `TESSELYN_BROWSER` names another. */
export function findBrowser(env = process.env): string | undefined {
  // Taken as it stands, without the access check that the other paths get.
  if (env.TESSELYN_BROWSER) return env.TESSELYN_BROWSER
  if (process.platform === 'darwin') {
    const folders = ['/Applications', join(env.HOME ?? '', 'Applications')]
    return firstProgram(
      folders.flatMap((folder) => MAC.map((name) => join(folder, `${name}.app/Contents/MacOS/${name}`))),
    )
  }
  if (process.platform === 'win32') {
    const folders = [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA]
    // A variable that is not set adds no candidates.
    return firstProgram(folders.flatMap((folder) => (folder ? WINDOWS.map((name) => join(folder, name)) : [])))
  }
  return findOnPath(LINUX, env.PATH)
}

export const NO_BROWSER = 'Orvane needs Chrome, Chromium or Edge. Install one, or set TESSELYN_BROWSER to its program.'

export const hasDisplay = (env = process.env): boolean =>
  process.platform !== 'linux' || Boolean(env.DISPLAY || env.WAYLAND_DISPLAY)
