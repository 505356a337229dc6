import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { mkdir, rename, rm, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { whenFree } from './when-free.ts'

/** A file's text, whole or in pieces. Between two pieces the main process answers others. */
export type FileContent = string | Iterable<string | Uint8Array>

/** Replaces a file in one step: whoever reads it, also after a crash, finds the old content or the new, never a half. */
export async function replaceFile(path: string, content: FileContent): Promise<void> {
  const draft = `${path}.tmp`
  await mkdir(dirname(path), { recursive: true })
  try {
    await writeFile(draft, content, { flush: true })
    await whenFree(() => rename(draft, path))
  } catch (cause) {
    await rm(draft, { force: true }).catch(() => {})
    throw cause
  }
}

/** The same for small files that must be on disk before the application goes on. */
export function replaceFileSync(path: string, text: string): void {
  const draft = `${path}.tmp`
  mkdirSync(dirname(path), { recursive: true })
  try {
    writeFileSync(draft, text)
    renameSync(draft, path)
  } catch (cause) {
    rmSync(draft, { force: true })
    throw cause
  }
}
