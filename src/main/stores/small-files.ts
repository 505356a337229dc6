import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { fieldsOf } from '../../shared/outside-data.ts'
import { whenFreeSync } from './when-free.ts'

// For small files that are needed, or must be on disk, before the application goes on.

/** The fields of a JSON file; none when it is missing or damaged. */
export function readRecordSync(path: string): Record<string, unknown> {
  try {
    return fieldsOf(JSON.parse(readFileSync(path, 'utf8')))
  } catch {
    return {}
  }
}

/** Replaces a file in one step, so that whoever reads it never finds a half. `mode` limits who may read it. */
export function replaceFileSync(path: string, content: string | Uint8Array, mode?: number): void {
  const draft = `${path}.tmp`
  mkdirSync(dirname(path), { recursive: true })
  try {
    // A draft that a crash left behind would keep its old mode.
    if (mode) rmSync(draft, { force: true })
    writeFileSync(draft, content, { mode, flush: true })
    whenFreeSync(() => renameSync(draft, path))
  } catch (cause) {
    rmSync(draft, { force: true })
    throw cause
  }
}
