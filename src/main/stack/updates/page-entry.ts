import { guardBoot } from './boot-guard.ts'
import {
  activeBundleForApp,
  bundleEntryPath,
  clearActiveBundle,
  type RendererLayout,
  readActiveBundle,
  rendererLayout,
} from './page-bundles.ts'
import { satisfiesMinimum } from './semver.ts'

export type RendererEntryReason =
  | 'override-active'
  | 'no-override'
  | 'app-version-changed'
  | 'crash-loop-revert'
  | 'incompatible-app-version'
  | 'missing-bundle'
  | 'error'

/** The page that the window loads. */
export interface RendererEntry {
  path: string
  source: 'bundled' | 'override'
  bundleVersion: string | null
  reason: RendererEntryReason
}

export interface RendererEntryOptions {
  /** The page that was shipped with the application. */
  bundledEntry: string
  userDataDir: string
  appVersion: string
  /** Installed pages belong to installed applications: development never loads one. */
  isPackaged: boolean
  /** When off, the choice changes no file. */
  countBootAttempt?: boolean
}

/** Chooses between the shipped page and an installed one. Whatever goes wrong, there is a page to load. */
export function resolveRendererEntryDetailed(options: RendererEntryOptions): RendererEntry {
  const bundled = (reason: RendererEntryReason): RendererEntry => ({
    path: options.bundledEntry,
    source: 'bundled',
    bundleVersion: null,
    reason,
  })
  if (!options.isPackaged) return bundled('no-override')
  try {
    const choice = choose(rendererLayout(options.userDataDir), options)
    return typeof choice === 'string' ? bundled(choice) : choice
  } catch (error) {
    console.error('[updates] renderer entry resolution failed, using the bundled renderer:', error)
    return bundled('error')
  }
}

function choose(
  layout: RendererLayout,
  { appVersion, countBootAttempt = true }: RendererEntryOptions,
): RendererEntry | RendererEntryReason {
  const stored = readActiveBundle(layout)
  const active = activeBundleForApp(stored, appVersion)
  const isCompatible = active !== null && satisfiesMinimum(appVersion, active.minAppVersion)
  const path = isCompatible ? bundleEntryPath(layout, active) : null

  if (stored && !active && countBootAttempt) clearActiveBundle(layout)
  const isReverted = countBootAttempt && guardBoot(layout, path && active ? active.bundleVersion : null).revertedFrom

  if (stored && !active) return 'app-version-changed'
  if (isReverted) return 'crash-loop-revert'
  if (!active) return 'no-override'
  if (!isCompatible) return 'incompatible-app-version'
  if (!path) return 'missing-bundle'
  return { path, source: 'override', bundleVersion: active.bundleVersion, reason: 'override-active' }
}
