/*
 * Decides whether the running Mac app bundle can be replaced where it stands, then fetches and
 * stages its successor and hands the result to the swap helper. Eligibility is worked out on first
 * use and remembered for the life of the swapper. `prepare` has to succeed before `arm`, because
 * the plan it leaves behind is what `arm` passes on. `dispose` may be called at any time and
 * aborts the latest transfer, if there is one.
 */
import type { KeyObject } from 'node:crypto'
import { accessSync, constants, mkdirSync, statSync } from 'node:fs'
import { access, readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { type Outcome, refuse } from '../../../../shared/outcome.ts'
import { removeQuietly } from '../page-bundles.ts'
import { macAppBundlePath, type ReadProgramOutput, readPlistKey, readProgramOutput } from './app-bundle.ts'
import { stageVerifiedZip } from './staging.ts'
import { armSwap, ROLLED_BACK_FILE, type SwapPlan } from './swap-helper.ts'
import { downloadVerifiedZip, selectMacZip } from './zip-download.ts'

const INSTALL_DIR = '/Applications'

export interface MacSwapOptions {
  userDataDir: string
  execPath: string
  isPackaged: boolean
  platform: string
  currentVersion: string
  feedUrl: string
  updateHost: string
  publicKey: KeyObject | null
  arch?: string
  installDir?: string
  run?: ReadProgramOutput
  fetchImpl?: typeof fetch
}

type Eligibility = Outcome<{ target: string; publicKey: KeyObject }>

/**
 * The folder is created only after the checks on platform, build, key and location have passed, so
 * a build refused by those leaves no updates folder behind.
 */
function checkSwapEligibility(options: MacSwapOptions, updatesDir: string): Eligibility {
  const { publicKey, installDir = INSTALL_DIR } = options
  if (options.platform !== 'darwin') return refuse('not macOS')
  if (!options.isPackaged) return refuse('development build')
  if (!publicKey) return refuse('no update key compiled in')
  const target = macAppBundlePath(options.execPath)
  if (!target) return refuse('not running from an .app bundle')
  // The parent must match exactly: a bundle at /Applications/Tools/X.app has the parent
  // /Applications/Tools and is refused.
  if (dirname(target) !== installDir) return refuse(`not in ${INSTALL_DIR}`)
  try {
    // Replacing a bundle changes an entry in its parent folder, so write access to the bundle
    // alone is not enough.
    for (const path of [installDir, target]) accessSync(path, constants.W_OK)
  } catch {
    return refuse('app bundle is not writable by this user')
  }
  try {
    mkdirSync(updatesDir, { recursive: true })
    // Only within one volume is a move a rename, which cannot leave half a bundle behind.
    if (statSync(updatesDir).dev !== statSync(installDir).dev) return refuse('staging is on a different volume')
  } catch {
    return refuse('cannot prepare the staging folder')
  }
  return { ok: true, target, publicKey }
}

/** Updates a Mac build that the auto-updater cannot install over: it stages the new bundle for a swap at quit. */
export function createMacInAppSwapper(options: MacSwapOptions) {
  const { currentVersion, arch = process.arch, run = readProgramOutput, fetchImpl = fetch } = options
  const updatesDir = join(options.userDataDir, 'updates')
  const stagingDir = join(updatesDir, 'staging')
  const downloadDir = join(updatesDir, 'download')
  let known: Eligibility | undefined
  let transfer: AbortController | undefined
  let plan: SwapPlan | undefined

  function eligibility(): Eligibility {
    if (known) return known
    known = checkSwapEligibility(options, updatesDir)
    // This runs on the first call only. Clearing on a later call would delete a bundle that
    // `prepare` has already staged.
    if (known.ok) for (const leftover of [stagingDir, downloadDir]) removeQuietly(leftover)
    return known
  }

  return {
    unavailableReason(): string | null {
      const eligible = eligibility()
      return eligible.ok ? null : eligible.error
    },

    /** Downloads, verifies and stages this version, or rejects with the reason. */
    async prepare(feedYaml: string, version: string, onProgress: (percent: number) => void): Promise<void> {
      const eligible = eligibility()
      if (!eligible.ok) throw new Error(eligible.error)
      const { target, publicKey } = eligible
      const download = new AbortController()
      // Set before the first await, so that `dispose` also reaches a transfer that has not yet
      // begun its requests.
      transfer = download
      // A note that is missing or cannot be read counts as no rollback.
      const rolledBack = await readFile(join(updatesDir, ROLLED_BACK_FILE), 'utf8').catch(() => '')
      if (rolledBack.trim() === version) throw new Error(`${version} was rolled back on this Mac`)
      const zip = selectMacZip(feedYaml, version, { ...options, arch })
      if (!zip) throw new Error('no usable zip for this Mac in the feed')

      const file = join(downloadDir, zip.fileName)
      try {
        await downloadVerifiedZip(zip, file, { publicKey, fetchImpl, signal: download.signal, onProgress })
        // The identifier comes from the installed bundle, not from the download, so staging works
        // with a value the new zip cannot influence.
        const bundleId = await readPlistKey(target, 'CFBundleIdentifier', run)
        const staged = await stageVerifiedZip(file, { stagingDir, version, currentVersion, bundleId, run })
        // Assigned only when staging has succeeded. A failed attempt leaves an earlier plan in
        // place.
        plan = { target, staged, updatesDir }
      } finally {
        // Closes the connection of a body that was not read.
        download.abort()
        removeQuietly(file)
      }
    },

    async arm(): Promise<void> {
      if (!plan) throw new Error('no update is staged')
      // Time may pass between staging and quitting, so a staged bundle that has since vanished
      // rejects here, before the helper is armed.
      await access(plan.staged)
      armSwap(plan)
    },

    dispose: () => transfer?.abort(),
  }
}

export type MacInAppSwapper = ReturnType<typeof createMacInAppSwapper>
