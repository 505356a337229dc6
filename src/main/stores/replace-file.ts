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
