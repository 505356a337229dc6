import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join, resolve } from 'node:path'

/** Where each system wants applications to keep a user's data. */
export function appDataFolder(env = process.env, platform: string = process.platform): string {
  if (platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  if (platform === 'win32') return env.APPDATA ?? join(homedir(), 'AppData', 'Roaming')
  return env.XDG_CONFIG_HOME || join(homedir(), '.config')
}

/** On Linux the desktop may have given the folder another place and a name in the user's language. */
export function downloadsFolder(env = process.env, platform: string = process.platform): string {
  const usual = join(homedir(), 'Downloads')
  if (platform !== 'linux') return usual
  try {
    const folders = readFileSync(join(appDataFolder(env, platform), 'user-dirs.dirs'), 'utf8')
    const chosen = /^XDG_DOWNLOAD_DIR="(.+)"/m.exec(folders)?.[1]
    return chosen?.replace(/^\$HOME(?=\/|$)/, homedir()) ?? usual
  } catch {
    return usual
  }
}

const DATA_FOLDER_ARGUMENT = '--user-data-dir='

/** Orvane's data folder: the one that the command line names, else its own among the system's. */
export function userDataFolder(commandLine = process.argv): string {
  const chosen = commandLine
    .find((argument) => argument.startsWith(DATA_FOLDER_ARGUMENT))
    ?.slice(DATA_FOLDER_ARGUMENT.length)
  return chosen ? resolve(chosen) : join(appDataFolder(), 'Orvane')
}

export interface DataFolder {
  path: string
  /** The user's own data folder where that cannot be written. Then nothing that `path` holds is found again later. */
  unwritable?: string
}

const isFull = (cause: unknown) => ['ENOSPC', 'EDQUOT'].includes((cause as NodeJS.ErrnoException).code ?? '')

/** Only a write tells: Windows answers a question about access rights without looking at them. */
function tryToWrite(folder: string) {
  const probe = join(folder, `.write-test-${process.pid}`)
  writeFileSync(probe, '')
  try {
    rmSync(probe)
  } catch (cause) {
    // A virus scanner may be reading it. The folder can be written all the same.
    console.warn('[app] a test file stays in the data folder', { cause })
  }
}

/**
 * Makes the folder ready to be written, closed to the machine's other users. Where it cannot be written a temporary one
 * takes its place, so that the application still works.
 */
export function openDataFolder(folder: string): DataFolder {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    tryToWrite(folder)
  } catch (cause) {
    // On a full disk the chats can still be read, and the window says when new messages are not saved.
    if (isFull(cause) && existsSync(folder)) return { path: folder }
    const path = mkdtempSync(join(tmpdir(), 'orvane-unsaved-'))
    const why = (cause as Error).message
    console.error(`[app] The data folder cannot be written (${why}). Until you quit, Orvane keeps its data in ${path}.`)
    return { path, unwritable: folder }
  }
  return { path: folder }
}
