import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

/**
 * The settings file in the application's folder. It decides where the user's key is sent and where updates come from,
 * so the one in the working folder, which may be anybody's, counts only in development.
 */
export function resolveDotenvPath(
  { appPath, isPackaged }: { appPath: string; isPackaged: boolean },
  workingFolder = process.cwd(),
): string {
  const here = join(workingFolder, '.env')
  return !isPackaged && existsSync(here) ? here : join(appPath, '.env')
}

/** The file's settings. A name that is there with an empty value counts as set, and so wins over the environment. */
export function loadDotenv(path: string): ReadonlyMap<string, string> {
  const settings = new Map<string, string>()
  for (const line of readLines(path)) {
    const equals = line.indexOf('=')
    if (equals < 0 || line.startsWith('#')) continue
    settings.set(line.slice(0, equals).trim(), unquoted(line.slice(equals + 1).trim()))
  }
  return settings
}

/** Windows PowerShell writes UTF-16, with a byte order mark, for `echo … > .env`. */
function decode(bytes: Buffer): string {
  const mark = bytes.toString('hex', 0, 2)
  if (mark === 'fffe') return bytes.toString('utf16le')
  return mark === 'feff' ? bytes.swap16().toString('utf16le') : bytes.toString('utf8')
}

function readLines(path: string): string[] {
  try {
    return decode(readFileSync(path))
      .split('\n')
      .map((line) => line.trim())
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') console.warn(`[env] ${path} could not be read:`, error)
    return []
  }
}

const unquoted = (value: string): string =>
  value.length > 1 && (value[0] === '"' || value[0] === "'") && value.endsWith(value[0]) ? value.slice(1, -1) : value
