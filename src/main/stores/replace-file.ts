import { mkdir, rename, rm, stat, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import { whenFree } from './when-free.ts'

/** A file's text, whole or in pieces. The event loop runs between two pieces. */
export type FileContent = string | Iterable<string | Uint8Array>

/**
 * Replaces a file in one step: a reader finds the old content or the new, never a half, also after a crash.
 * Returns the number of bytes written.
 */
export async function replaceFile(path: string, content: FileContent): Promise<number> {
  const draft = `${path}.tmp`
  await mkdir(dirname(path), { recursive: true })
  try {
    await writeFile(draft, content, { flush: true })
    const { size } = await stat(draft)
    await whenFree(() => rename(draft, path))
    return size
  } catch (cause) {
    await rm(draft, { force: true }).catch(() => {})
    throw cause
  }
}
