/*
 * Decides at each load whether to show the installed page or the bundled one, so that a page which
 * does not start cannot lock the user out. guardBoot() stores the count of loads before the
 * outcome is known, and markRendererMounted() sets it back to zero once the page reports a start.
 * When the count reaches the limit, the page is deactivated and marked as refused, and a notice is
 * left on disk for takeRevertNotice().
 */
import { isFilledText, isPositiveInteger } from '../../../shared/outside-data.ts'
import { readRecordSync } from '../../stores/small-files.ts'
import { clearActiveBundle, type RendererLayout, removeQuietly, writeNote, writeRefusedBundle } from './page-bundles.ts'

const MAX_RENDERER_BOOT_ATTEMPTS = 3

/** How often in a row an installed page was loaded that never reported a good start. */
export interface BootState {
  attempts: number
  bundleVersion: string | null
}

export interface BootDecision {
  load: 'bundled' | 'override'
  nextState: BootState
  /**
   * The version given up by this decision, or null if none was.
   */
  revertedFrom: string | null
}

export interface RevertNotice {
  bundleVersion: string
  atMs: number
}

const NO_ATTEMPTS: BootState = { attempts: 0, bundleVersion: null }

/**
 * A missing or unusable version means no attempts, and a count that is not a positive integer
 * reads as 0, so a damaged record cannot cause a revert.
 */
export function readBootState(layout: RendererLayout): BootState {
  const { attempts, bundleVersion } = readRecordSync(layout.boot)
  if (!isFilledText(bundleVersion)) return NO_ATTEMPTS
  return { attempts: isPositiveInteger(attempts) ? attempts : 0, bundleVersion }
}

const writeBootState = (layout: RendererLayout, state: BootState): void =>
  writeNote(layout.boot, state, '[updates] could not persist renderer boot state:')

function decideBoot(state: BootState, overrideVersion: string | null): BootDecision {
  if (overrideVersion === null) return { load: 'bundled', nextState: NO_ATTEMPTS, revertedFrom: null }
  // A count belongs to one version, so a newly installed page starts at 1. With 1 stored the
  // result is 2 and the page is loaded again; with 2 stored it is 3, which is no longer below the
  // limit, and the bundled page is loaded.
  const attempts = (state.bundleVersion === overrideVersion ? state.attempts : 0) + 1
  return attempts < MAX_RENDERER_BOOT_ATTEMPTS
    ? { load: 'override', nextState: { attempts, bundleVersion: overrideVersion }, revertedFrom: null }
    : { load: 'bundled', nextState: NO_ATTEMPTS, revertedFrom: overrideVersion }
}

/** Counts this load, and gives an installed page up that failed to start too often. */
export function guardBoot(layout: RendererLayout, overrideVersion: string | null): BootDecision {
  const decision = decideBoot(readBootState(layout), overrideVersion)
  // Written ahead of the load, so a page that crashes or hangs is still counted at the next start.
  writeBootState(layout, decision.nextState)
  const bundleVersion = decision.revertedFrom
  if (bundleVersion !== null) {
    // Without this the next start would find the same page active and begin counting from 1.
    clearActiveBundle(layout)
    const notice: RevertNotice = { bundleVersion, atMs: Date.now() }
    writeNote(layout.revert, notice, '[updates] could not record renderer revert notice:')
    writeRefusedBundle(layout, bundleVersion)
    console.error(
      `[updates] renderer bundle ${bundleVersion} failed to mount ${MAX_RENDERER_BOOT_ATTEMPTS} times; reverting to the bundled renderer.`,
    )
  }
  return decision
}

/** The page reported that it started. */
export const markRendererMounted = (layout: RendererLayout): void => writeBootState(layout, NO_ATTEMPTS)

/** Returns the page that was last given up. Later calls return nothing. */
export function takeRevertNotice(layout: RendererLayout): RevertNotice | null {
  const { bundleVersion, atMs } = readRecordSync(layout.revert)
  // Removed even if the record proves unusable, so it is not read again. A notice with no valid
  // time is still returned, with atMs 0.
  removeQuietly(layout.revert)
  if (typeof bundleVersion !== 'string') return null
  return { bundleVersion, atMs: typeof atMs === 'number' ? atMs : 0 }
}
