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
