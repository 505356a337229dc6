// The two YAML files of the release feed are read line by line: only a version and a list of files are needed.
import { errorMessage } from '../../../shared/outcome.ts'

const MAC_FEED_FILE = 'latest-mac.yml'
const VERSION_LINE = /^version:[ \t]*(['"]?)(\d+\.\d+\.\d+(?:-[0-9A-Za-z.-]+)?)\1[ \t]*(?:#.*)?$/m
const FILE_LINE = /^\s*(-\s+)?(url|sha512|size):\s*(['"]?)([^\s'"#]+)\3\s*$/

export interface FeedFile {
  /** The file's name in the feed's folder. */
  url: string
  sha512: string
  size: number | null
}

export interface FeedRelease {
  version: string
  /** The text of the feed's file for macOS, when the version was read from that file. */
  macFeed?: string
}

export const parseFeedVersion = (yaml: string): string | null => VERSION_LINE.exec(yaml)?.[2] ?? null

export function parseFeedFiles(yaml: string): FeedFile[] {
  const lines = yaml.split(/\r?\n/)
  const start = lines.findIndex((line) => line.trimEnd() === 'files:')
  const entries: Record<string, string>[] = []
  for (const line of start === -1 ? [] : lines.slice(start + 1)) {
    if (/^\S/.test(line)) break
    const [, dash, key, , value] = FILE_LINE.exec(line) ?? []
    if (dash) entries.push({})
    const entry = entries.at(-1)
    if (entry && key && value) entry[key] = value
  }
  return entries.flatMap(({ url, sha512, size }) => {
    const bytes = Number(size)
    return url && sha512 ? [{ url, sha512, size: Number.isSafeInteger(bytes) && bytes > 0 ? bytes : null }] : []
  })
}

/** The first file that names a version decides. A feed that has neither file is empty, which is no failure. */
export async function readLatestRelease(
  feedUrl: string,
  fetchImpl: typeof fetch,
): Promise<{ release?: FeedRelease; hasFailed?: boolean }> {
  let hasFailed = false
  for (const file of [MAC_FEED_FILE, 'latest.yml']) {
    try {
      const response = await fetchImpl(`${feedUrl}/${file}`)
      const yaml = await response.text()
      const version = response.ok && parseFeedVersion(yaml)
      if (version) return { release: file === MAC_FEED_FILE ? { version, macFeed: yaml } : { version } }
      hasFailed ||= response.status !== 404
    } catch (error) {
      hasFailed = true
      console.warn(`[updates] manual feed check failed for ${file}: ${errorMessage(error)}`)
    }
  }
  return { hasFailed }
}
