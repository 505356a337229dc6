import { existsSync, realpathSync, statSync } from 'node:fs'
import { replaceFileSync } from '../stores/small-files.ts'

/** Replaces a file of the user's in one step. Its permissions stay, and so does a symbolic link that points to it. */
export function writeAtomic(file: string, content: string): void {
  const exists = existsSync(file)
  const target = exists ? realpathSync(file) : file
  const mode = exists ? statSync(target).mode & 0o777 : undefined
  replaceFileSync(target, content, { mode, draft: `${target}.orvane-${process.pid}-${Date.now()}.tmp` })
}
