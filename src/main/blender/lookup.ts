import { stat } from 'node:fs/promises'
import { runProgram } from '../run-program.ts'
import { blenderEnvironment } from './environment.ts'

const MIN_BLENDER_VERSION = [4, 2] as const

export type BlenderLookup =
  | { found: true; install: { path: string; version: string } }
  | { found: false; reason: 'missing'; path?: string }
  | { found: false; reason: 'too-old'; path: string; version: string }

/** How long a program may take to tell its version, and when to stop asking. */
export interface ProbeLimits {
  timeoutMs: number
  signal?: AbortSignal
}

const isFile = (path: string) =>
  stat(path).then(
    (entry) => entry.isFile(),
    () => false,
  )

const parseBlenderVersion = (output: string) => output.match(/Blender\s+(\d+\.\d+(?:\.\d+)?)/i)?.[1]

function versionAtLeast(version: string, [leastMajor, leastMinor] = MIN_BLENDER_VERSION): boolean {
  const [major = 0, minor = 0] = version.split('.').map(Number)
  return major > leastMajor || (major === leastMajor && minor >= leastMinor)
}

async function probeBlenderVersion(path: string, { timeoutMs, signal }: ProbeLimits): Promise<string | undefined> {
  const options = { timeout: timeoutMs, signal, killSignal: 'SIGKILL', env: blenderEnvironment() } as const
  const { stdout, failure } = await runProgram(path, ['--version'], options)
  if (!failure) return parseBlenderVersion(stdout)
  console.warn('[blender] version not read', { path, cause: failure })
}

/** The Blender that TESSELYN_BLENDER_PATH names, else the one that Orvane installed. */
export async function findBlender(managedExe: string, limits: ProbeLimits, env = process.env): Promise<BlenderLookup> {
  const override = env.TESSELYN_BLENDER_PATH
  const path = override && (await isFile(override)) ? override : managedExe
  if (!(await isFile(path))) return { found: false, reason: 'missing' }
  const version = await probeBlenderVersion(path, limits)
  if (!version) return { found: false, reason: 'missing', path }
  if (!versionAtLeast(version)) return { found: false, reason: 'too-old', path, version }
  return { found: true, install: { path, version } }
}

const START_MS = 20_000
/** A virus scanner reads all of a fresh program before it lets it start. */
const LATE_START_MS = 600_000

/** Keeps the answer of `find` until it is told otherwise: asking for the version starts Blender. */
export function createLookupCache(find: (limits: ProbeLimits) => Promise<BlenderLookup>) {
  let lookup: Promise<BlenderLookup> | undefined
  /** Under way while a Blender that has not answered in time is asked once more. */
  let lateAnswer: Promise<void> | undefined
  let stop = new AbortController()

  const start = (timeoutMs: number) => find({ timeoutMs, signal: stop.signal })

  async function askAgain(missed: typeof lookup) {
    const blender = await start(LATE_START_MS)
    if (blender.found && lookup === missed) lookup = Promise.resolve(blender)
    lateAnswer = undefined
  }

  return {
    /** Undefined where Blender is missing or too old. One that starts late is there for later callers: nobody waits for it. */
    async blender(): Promise<{ path: string } | undefined> {
      lookup ??= start(START_MS)
      const known = await lookup
      if (known.found) return known.install
      const hasNotAnswered = known.reason === 'missing' && known.path !== undefined
      if (hasNotAnswered && !stop.signal.aborted) lateAnswer ??= askAgain(lookup)
    },

    /** Looks again, as after an installation. The first start takes longest, so it begins before anybody needs it. */
    renew() {
      lookup = start(START_MS)
    },

    /** Ends a Blender that is being asked. */
    async stop() {
      stop.abort()
      await Promise.all([lookup, lateAnswer])
    },

    /** After a removal. */
    clear() {
      stop = new AbortController()
      lookup = undefined
    },
  }
}
