import { existsSync, lstatSync, readlinkSync, realpathSync, statSync } from 'node:fs'
import { dirname, resolve } from 'node:path'
import { replaceFileSync } from '../stores/small-files.ts'

/** The file behind a symbolic link, which may not be there yet. */
function linkTarget(file: string): string {
  if (existsSync(file)) return realpathSync(file)
  const isLink = lstatSync(file, { throwIfNoEntry: false })?.isSymbolicLink()
  return isLink ? resolve(realpathSync(dirname(file)), readlinkSync(file)) : file
}

/** Replaces a file of the user's in one step. Its permissions stay, and so does a symbolic link that points to it. */
export function writeAtomic(file: string, content: string): void {
  const target = linkTarget(file)
  const mode = existsSync(target) ? statSync(target).mode & 0o777 : undefined
  replaceFileSync(target, content, { mode, draft: `${target}.orvane-${process.pid}-${Date.now()}.tmp` })
}
