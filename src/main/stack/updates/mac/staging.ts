import { mkdir, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { isNewer } from '../semver.ts'
import { type ReadProgramOutput, readPlistKey } from './app-bundle.ts'

const APP_BUNDLE_NAME = 'Orvane.app'

export function zipEntriesAreSafe(listing: string): boolean {
  const names = listing.split(/\r?\n/).filter(Boolean)
  const isInBundle = (name: string) =>
    name.startsWith(`${APP_BUNDLE_NAME}/`) && !name.includes('\\') && !name.split('/').includes('..')
  return names.length > 0 && names.every(isInBundle)
}

export interface StagingOptions {
  stagingDir: string
  /** As the feed names it. */
  version: string
  currentVersion: string
  bundleId: string
  run: ReadProgramOutput
}

/** Unpacks the zip, makes sure that it holds a newer build of this very application, and returns that bundle's path. */
export async function stageVerifiedZip(zip: string, options: StagingOptions): Promise<string> {
  const { version, run } = options
  if (!isNewer(version, options.currentVersion)) throw new Error('refusing to install an older or equal version')
  if (!zipEntriesAreSafe(await run('/usr/bin/zipinfo', ['-1', zip])))
    throw new Error(`zip layout is not a single ${APP_BUNDLE_NAME}`)

  const folder = join(options.stagingDir, version)
  await rm(folder, { recursive: true, force: true })
  await mkdir(folder, { recursive: true, mode: 0o700 })
  await run('/usr/bin/ditto', ['-x', '-k', zip, folder])
  const names = (await readdir(folder)).filter((name) => name !== '.DS_Store')
  if (names.join('/') !== APP_BUNDLE_NAME) throw new Error(`unpacked layout is not a single ${APP_BUNDLE_NAME}`)

  const bundle = join(folder, APP_BUNDLE_NAME)
  await run('/usr/bin/codesign', ['--verify', '--deep', '--strict', bundle])
  if ((await readPlistKey(bundle, 'CFBundleIdentifier', run)) !== options.bundleId)
    throw new Error('bundle identifier does not match this app')
  // The signature does not cover the feed's version: an old zip could be offered under a new name.
  if ((await readPlistKey(bundle, 'CFBundleShortVersionString', run)) !== version)
    throw new Error('bundle version does not match the feed')
  return bundle
}
