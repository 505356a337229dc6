import { basename, join } from 'node:path'
import { runProgram } from '../../../run-program.ts'

const LIMITS = { timeout: 600_000, maxBuffer: 64 * 1024 * 1024 }
const PROBE_TIMEOUT_MS = 10_000

/** Resolves to the program's standard output, and rejects when it fails. */
export type ReadProgramOutput = (program: string, args: string[]) => Promise<string>

export const readProgramOutput: ReadProgramOutput = async (program, args) => {
  const { stdout, stderr, failure } = await runProgram(program, args, LIMITS)
  if (!failure) return stdout
  throw new Error(`${basename(program)} failed: ${(stderr.trim() || failure.message.trim()).slice(0, 300)}`)
}

export const macAppBundlePath = (execPath: string): string | undefined =>
  /^(.+\.app)\/Contents\/MacOS\//.exec(execPath)?.[1]

export async function readPlistKey(bundle: string, key: string, run: ReadProgramOutput): Promise<string> {
  const plist = join(bundle, 'Contents', 'Info.plist')
  return (await run('/usr/bin/plutil', ['-extract', key, 'raw', '-o', '-', plist])).trim()
}

export const isDeveloperIdSignature = (report: string): boolean =>
  /^TeamIdentifier=(?!not set\s*$)\S/m.test(report) && /^Authority=Developer ID Application:/m.test(report)

/** On macOS the auto-updater installs only over a bundle that is signed with a Developer ID. */
export async function defaultCanAutoInstall(app: { platform: string; execPath: string }): Promise<boolean> {
  if (app.platform !== 'darwin') return true
  const bundle = macAppBundlePath(app.execPath)
  if (!bundle) return false
  const { stdout, stderr } = await runProgram('/usr/bin/codesign', ['-dv', '--verbose=2', bundle], {
    timeout: PROBE_TIMEOUT_MS,
  })
  return isDeveloperIdSignature(`${stdout}\n${stderr}`)
}
