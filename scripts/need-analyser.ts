// The Luau analyser that Orvane checks scripts with: a pinned release of luau-lsp and its Roblox definitions.
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { unzipSync } from 'fflate'
import { luauLspFiles } from '../src/main/lsp/resources.ts'
import { errorMessage, type Outcome, refuse } from '../src/shared/outcome.ts'

interface Download {
  url: string
  sha256: string
}

export interface AnalyserRelease {
  version: string
  /** A zip that holds the program. Undefined where the release has none for this machine. */
  archive?: Download
  definitions: Download
}

export const ANALYSER_FOLDER = join(import.meta.dirname, '../resources/luau-lsp')

const VERSION = '1.70.1'
const REPOSITORY = 'JohnnyMorganz/luau-lsp'
const STALL_MS = 10_000

const asset = (name: string, sha256: string): Download => ({
  url: `https://github.com/${REPOSITORY}/releases/download/${VERSION}/${name}`,
  sha256,
})

/** The macOS program is for both processors, and Windows on ARM runs the x64 one. */
const ARCHIVES: Partial<Record<string, Download>> = {
  win32: asset('luau-lsp-win64.zip', '64225b9738102a30de6ee09fb28e5a3827edc402ecf2a6364af570312468159f'),
  darwin: asset('luau-lsp-macos.zip', '7d3936e8dec6dc77547abd061d2e950da392562a5f94858b880f23dba50d84cd'),
  'linux-x64': asset('luau-lsp-linux-x86_64.zip', '1a2ea1ae4f98f8946cefd970a4b54853e11ab4775e6932faa7f60cf920346567'),
}

const PINNED: AnalyserRelease = {
  version: VERSION,
  archive: ARCHIVES[process.platform] ?? ARCHIVES[`${process.platform}-${process.arch}`],
  definitions: {
    url: `https://raw.githubusercontent.com/${REPOSITORY}/${VERSION}/scripts/globalTypes.None.d.luau`,
    sha256: '9ad75109b8dc9197f6d1726208bfa0b12de47c3a43672a4fa43227f0cec609ee',
  },
}

/** A slow download may take as long as it needs; one that brings no byte for `stallMs` fails. */
async function download({ url, sha256 }: Download, stallMs: number): Promise<Buffer> {
  const stalled = new AbortController()
  const timer = setTimeout(() => stalled.abort(new Error(`no data for ${stallMs / 1000} s`)), stallMs)
  try {
    const reply = await fetch(url, { signal: stalled.signal })
    const chunks: Uint8Array[] = []
    for await (const chunk of reply.body ?? []) {
      timer.refresh()
      chunks.push(chunk)
    }
    if (!reply.ok) throw new Error(`HTTP ${reply.status}`)
    const bytes = Buffer.concat(chunks)
    if (createHash('sha256').update(bytes).digest('hex') !== sha256) throw new Error('wrong SHA-256')
    return bytes
  } catch (error) {
    // The error of `fetch` says only "fetch failed"; its cause says why.
    throw new Error(`${basename(url)}: ${errorMessage((error as Error).cause ?? error) || errorMessage(error)}`)
  } finally {
    clearTimeout(timer)
  }
}

/** Downloads the analyser unless the folder has this release. Nothing is written before both digests have matched. */
export async function needAnalyser({
  folder = ANALYSER_FOLDER,
  release = PINNED,
  platform = process.platform as string,
  stallMs = STALL_MS,
} = {}): Promise<Outcome> {
  const { binPath, definitionsPath } = luauLspFiles(folder, platform)
  const versionFile = join(folder, 'version.txt')
  // Files that somebody put there by hand have no version file, and stay.
  const isOutdated = existsSync(versionFile) && readFileSync(versionFile, 'utf8') !== release.version
  if (existsSync(binPath) && existsSync(definitionsPath) && !isOutdated) return { ok: true }
  if (!release.archive) return refuse('there is no release for this machine')

  console.log(`Downloading the Luau analyser ${release.version} (once) …`)
  try {
    const definitions = await download(release.definitions, stallMs)
    const files = Object.entries(unzipSync(await download(release.archive, stallMs)))
    const [, program] = files.find(([name]) => basename(name) === basename(binPath)) ?? []
    if (!program) return refuse(`the archive holds no ${basename(binPath)}`)

    mkdirSync(folder, { recursive: true })
    // Until the last line, an interrupted run counts as outdated.
    writeFileSync(versionFile, '')
    writeFileSync(definitionsPath, definitions)
    writeFileSync(binPath, program, { mode: 0o755 })
    writeFileSync(versionFile, release.version)
    return { ok: true }
  } catch (error) {
    return refuse(errorMessage(error))
  }
}
