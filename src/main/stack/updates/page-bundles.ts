/*
 * Keeps the records and folders of installed pages below `renderer` in the user data folder. What
 * is read from disk is checked before a name becomes part of a path, and an active record that
 * fails a check counts as none. To find the page, a caller reads the active record, narrows it to
 * the running application version and asks for the entry's path, and each step may answer null.
 * Removals and notes swallow their errors, whereas writing the active record lets them through.
 */
import { existsSync, readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { isFilledText } from '../../../shared/outside-data.ts'
import { readRecordSync, replaceFileSync } from '../../stores/small-files.ts'

/** Pages that were installed after the application, each in a folder of its own, and the one in use. */
export interface RendererLayout {
  root: string
  active: string
  boot: string
  revert: string
  refused: string
  versions: string
  staging: string
  downloads: string
}

export interface ActiveBundle {
  bundleVersion: string
  minAppVersion: string
  /** The page inside the bundle's folder. */
  entry: string
  installedAtMs: number
  previousVersion: string | null
  /** A bundle never outlives the application build that installed it. */
  installedByAppVersion: string | null
}

/**
 * Computes paths only. No folder is created here.
 */
export function rendererLayout(userDataDir: string): RendererLayout {
  const root = join(userDataDir, 'renderer')
  return {
    root,
    active: join(root, 'active.json'),
    boot: join(root, 'boot.json'),
    revert: join(root, 'revert.json'),
    refused: join(root, 'refused.json'),
    versions: join(root, 'versions'),
    staging: join(root, 'staging'),
    downloads: join(root, 'downloads'),
  }
}

/** Names from a record or a listing become part of a path only when they cannot lead out of it. */
const isSafeVersionSegment = (name: unknown): name is string =>
  typeof name === 'string' && /^[A-Za-z0-9][\w.+-]{0,63}$/.test(name)

/**
 * Entries are relative paths with forward slashes. `assets/index.html` passes, while `/index.html`
 * splits into an empty first part and fails, as do doubled or trailing slashes. Backslashes and
 * drive letters are refused because Windows would read them as path syntax.
 */
const isSafeEntry = (entry: unknown): entry is string =>
  typeof entry === 'string' &&
  entry.length <= 255 &&
  !/[\\\0]|^[A-Za-z]:/.test(entry) &&
  entry.split('/').every((part) => part !== '' && part !== '.' && part !== '..')

/** Writes a note whose loss does no lasting harm. */
export function writeNote(path: string, note: object, failure: string): void {
  try {
    replaceFileSync(path, JSON.stringify(note))
  } catch (error) {
    console.warn(failure, error)
  }
}

export function removeQuietly(path: string): void {
  try {
    // `force` makes a path that does not exist a success, so callers need not check first.
    rmSync(path, { recursive: true, force: true })
  } catch {
    // Remaining files are replaced or ignored later.
  }
}

export function readActiveBundle(layout: RendererLayout): ActiveBundle | null {
  const record = readRecordSync(layout.active)
  const { bundleVersion, minAppVersion, entry, installedAtMs, previousVersion, installedByAppVersion } = record
  // One bad field voids the whole record. `previousVersion` must be present, if only as null.
  // `installedByAppVersion` is not part of this test: a bad value becomes null, which
  // `activeBundleForApp` then turns down.
  const isValid =
    isSafeVersionSegment(bundleVersion) &&
    isFilledText(minAppVersion) &&
    isSafeEntry(entry) &&
    Number.isFinite(installedAtMs) &&
    (previousVersion === null || isSafeVersionSegment(previousVersion))
  if (!isValid) return null
  return {
    bundleVersion,
    minAppVersion,
    entry,
    installedAtMs: installedAtMs as number,
    previousVersion,
    installedByAppVersion: isFilledText(installedByAppVersion) ? installedByAppVersion : null,
  }
}

/**
 * The versions must be equal as text, so a downgrade of the application drops the bundle just as
 * an upgrade does.
 */
export const activeBundleForApp = (active: ActiveBundle | null, appVersion: string): ActiveBundle | null =>
  active?.installedByAppVersion && active.installedByAppVersion === appVersion ? active : null

/**
 * Errors reach the caller, which can then tell that activation failed.
 */
export const writeActiveBundle = (layout: RendererLayout, active: ActiveBundle): void =>
  replaceFileSync(layout.active, JSON.stringify(active, null, 2))

export const clearActiveBundle = (layout: RendererLayout): void => removeQuietly(layout.active)

export const versionDir = (layout: RendererLayout, version: string): string | null =>
  isSafeVersionSegment(version) ? join(layout.versions, version) : null

/**
 * A valid record may still name a page that was deleted. That shows here, not when the record is
 * read.
 */
export function bundleEntryPath(layout: RendererLayout, active: ActiveBundle): string | null {
  const folder = versionDir(layout, active.bundleVersion)
  const path = folder && join(folder, active.entry)
  return path && existsSync(path) ? path : null
}

export function listInstalledVersions(layout: RendererLayout): string[] {
  try {
    const entries = readdirSync(layout.versions, { withFileTypes: true })
    // Files and folders with unusable names are left out, so pruning does not touch them either.
    return entries.filter((entry) => entry.isDirectory() && isSafeVersionSegment(entry.name)).map(({ name }) => name)
  } catch {
    // A folder that does not exist yet means that nothing is installed.
    return []
  }
}

/**
 * The active record is not consulted, so `keep` has to include the version in use.
 */
export function pruneVersions(layout: RendererLayout, keep: readonly string[]): void {
  for (const version of listInstalledVersions(layout)) {
    if (!keep.includes(version)) removeQuietly(join(layout.versions, version))
  }
}

/** The bundle that failed to start and is not installed again. */
export function readRefusedBundle(layout: RendererLayout): string | null {
  // The name is checked for being filled, not for its characters, so it must not be used in a path
  // without a further check.
  const { bundleVersion } = readRecordSync(layout.refused)
  return isFilledText(bundleVersion) ? bundleVersion : null
}

export const writeRefusedBundle = (layout: RendererLayout, bundleVersion: string): void =>
  writeNote(layout.refused, { bundleVersion }, '[updates] could not record refused renderer bundle:')

export const clearRefusedBundle = (layout: RendererLayout): void => removeQuietly(layout.refused)
