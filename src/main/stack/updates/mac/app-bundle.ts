import { execFile } from 'node:child_process'
import { basename, join } from 'node:path'

const PROGRAM_TIMEOUT_MS = 600_000
const PROGRAM_MAX_OUTPUT_BYTES = 64 * 1024 * 1024
const PROBE_TIMEOUT_MS = 10_000

/** Resolves to the program's standard output, and rejects when it fails. */
export type RunProgram = (program: string, args: string[]) => Promise<string>

export const runProgram: RunProgram = (program, args) =>
  new Promise((resolve, reject) => {
    const limits = { timeout: PROGRAM_TIMEOUT_MS, maxBuffer: PROGRAM_MAX_OUTPUT_BYTES }
    execFile(program, args, limits, (error, stdout, stderr) => {
      if (!error) return resolve(stdout)
      reject(new Error(`${basename(program)} failed: ${(stderr.trim() || error.message.trim()).slice(0, 300)}`))
    })
  })

export const macAppBundlePath = (execPath: string): string | undefined =>
  /^(.+\.app)\/Contents\/MacOS\//.exec(execPath)?.[1]

export async function readPlistKey(bundle: string, key: string, run: RunProgram): Promise<string> {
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
  return new Promise((resolve) => {
    execFile('/usr/bin/codesign', ['-dv', '--verbose=2', bundle], { timeout: PROBE_TIMEOUT_MS }, (_, stdout, stderr) =>
      resolve(isDeveloperIdSignature(`${stdout}\n${stderr}`)),
    )
  })
}
