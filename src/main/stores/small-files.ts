import { chmodSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { fieldsOf } from '../../shared/outside-data.ts'
import { whenFreeSync } from './when-free.ts'

// For small files that are needed, or must be on disk, before the application goes on.

/** The fields of a JSON file; none when it is missing or damaged. */
export function readRecordSync(path: string): Record<string, unknown> {
  try {
    return fieldsOf(JSON.parse(whenFreeSync(() => readFileSync(path, 'utf8'))))
  } catch {
    return {}
  }
}

/**
 * Replaces a file in one step: it is written as `draft`, which is then renamed. A failure leaves the file as it was and
 * no draft. `mode` is the file's exact mode.
 */
export function replaceFileSync(
  path: string,
  content: string | Uint8Array,
  { mode, draft = `${path}.tmp` }: { mode?: number; draft?: string } = {},
): void {
  mkdirSync(dirname(path), { recursive: true })
  try {
    // A draft that a crash left behind would keep its old mode.
    if (mode !== undefined) rmSync(draft, { force: true })
    writeFileSync(draft, content, { mode, flush: true })
    // The umask may have taken bits away.
    if (mode !== undefined) chmodSync(draft, mode)
    whenFreeSync(() => renameSync(draft, path))
  } catch (cause) {
    rmSync(draft, { force: true })
    throw cause
  }
}
