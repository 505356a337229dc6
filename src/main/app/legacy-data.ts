/*
 * Copies a fixed list of files and folders from the old data folder into the current one, until a
 * marker there says that it was done. Entries are copied one by one, so one that fails is logged
 * and the others go on. If the current history is at least as large as the old one, the marker is
 * written and nothing is copied.
 */
import { copyFileSync, cpSync, existsSync, mkdirSync, renameSync, statSync, writeFileSync } from 'node:fs'
import { basename, join, resolve } from 'node:path'
import { whenFreeSync } from '../stores/when-free.ts'

const LEGACY_DIR_NAME = 'tesselyn'
const MARKER = '.migrated-from-tesselyn'

const MIGRATE_FILES = [
  'chat-history.json',
  'chat-permissions.json',
  'project-notes.json',
  'provider-config.json',
  'edit-allowlist.json',
  'telemetry-consent.json',
  'telemetry-device-id.json',
  'auth-session.enc',
  'config-cache.json',
  'onboarding-complete.flag',
  'first-run-completed.flag',
]
const MIGRATE_DIRS = ['agent-sessions', 'ui-screenshots', 'ui-motion', 'Local Storage']

/** Brings over, once, what an earlier version kept under its old name. */
export function migrateLegacyUserDataIfNeeded({ appData, userData }: { appData: string; userData: string }): void {
  const legacy = join(appData, LEGACY_DIR_NAME)
  const marker = join(userData, MARKER)
  if (resolve(legacy) === resolve(userData) || !existsSync(legacy) || existsSync(marker)) return

  const now = new Date().toISOString()
  if (hasOwnHistory(userData, legacy)) {
    writeFileSync(marker, `skipped:dest-has-history\n${now}\n`)
    return
  }

  mkdirSync(userData, { recursive: true })
  const copied: string[] = []
  const copy = (name: string, listedAs: string, take: (from: string, to: string) => void) => {
    const from = join(legacy, name)
    if (!existsSync(from)) return
    try {
      take(from, join(userData, name))
      copied.push(listedAs)
    } catch (error) {
      console.error(`[migrate] failed to copy ${listedAs}`, error)
    }
  }
  for (const name of MIGRATE_FILES) copy(name, name, copyBesideOwn)
  for (const name of MIGRATE_DIRS) copy(name, `${name}/`, (from, to) => cpSync(from, to, { recursive: true }))

  // Coming after the copies, the marker is absent when the process ends midway, and the next start
  // runs them again.
  writeFileSync(marker, `from:${legacy}\ncopied:${copied.join(',')}\nat:${now}\n`)
  console.info(`[migrate] userData ${LEGACY_DIR_NAME} → ${basename(userData)} (${copied.length} entries)`)
}

/** An existing file is renamed to "<name>.before-migration" instead of being overwritten. */
function copyBesideOwn(from: string, to: string): void {
  const aside = `${to}.before-migration`
  // An earlier aside stays: after an interrupted run the file at `to` may already be a copy of the
  // old one, and renaming it would replace the user's own.
  const mustStepAside = existsSync(to) && !existsSync(aside)
  if (mustStepAside) renameSync(to, aside)
  try {
    whenFreeSync(() => copyFileSync(from, to))
  } catch (error) {
    // The user's file gets its name back, in place of whatever a failed copy left there.
    if (mustStepAside) renameSync(aside, to)
    throw error
  }
}

/** Whether the chats of the current folder are at least as many, by size, as the old ones. */
function hasOwnHistory(userData: string, legacy: string): boolean {
  const sizeIn = (folder: string) => statSync(join(folder, 'chat-history.json'), { throwIfNoEntry: false })?.size
  try {
    const [own, old] = [sizeIn(userData), sizeIn(legacy)]
    // A history missing on either side gives undefined and so false, and the copying goes ahead.
    return own !== undefined && old !== undefined && own >= old
  } catch {
    return false
  }
}
