import { chmodSync, existsSync, realpathSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs'

/** Writes the draft and renames it over the file. A failure leaves the file as it was and no draft. */
export function replaceThrough(draft: string, file: string, content: string, mode?: number): void {
  try {
    writeFileSync(draft, content, { mode, flush: true })
    // The umask may have taken bits away.
    if (mode !== undefined) chmodSync(draft, mode)
    renameSync(draft, file)
  } catch (cause) {
    rmSync(draft, { force: true })
    throw cause
  }
}

/** Replaces a file of the user's in one step. Its permissions stay, and so does a symbolic link that points to it. */
export function writeAtomic(file: string, content: string): void {
  const exists = existsSync(file)
  const target = exists ? realpathSync(file) : file
  const mode = exists ? statSync(target).mode & 0o777 : undefined
  replaceThrough(`${target}.orvane-${process.pid}-${Date.now()}.tmp`, target, content, mode)
}
