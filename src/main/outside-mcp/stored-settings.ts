import { readFileSync, renameSync } from 'node:fs'
import { fieldsOf, isRecord } from '../../shared/outside-data.ts'
import type { ExternalMcpMode } from '../../shared/outside-mcp.ts'
import { replaceFileSync } from '../stores/small-files.ts'
import type { StashedNativeEntry } from './client-entries.ts'

export interface ExternalMcpSettings {
  mode: ExternalMcpMode | null
  stash: StashedNativeEntry[]
}

export const isExternalMcpMode = (value: unknown): value is ExternalMcpMode =>
  value === 'orvane' || value === 'native' || value === 'off'

function isStashedEntry(entry: unknown): entry is StashedNativeEntry {
  const { client, name, raw, scope } = fieldsOf(entry)
  if (typeof name !== 'string') return false
  if (client === 'codex') return typeof raw === 'string'
  return client === 'claude-code' && (scope === 'user' || typeof fieldsOf(scope).project === 'string')
}

/** Empty when the file is missing, undefined when it is there and cannot be used. */
function readFields(file: string): Record<string, unknown> | undefined {
  try {
    const stored: unknown = JSON.parse(readFileSync(file, 'utf8'))
    return isRecord(stored) ? stored : undefined
  } catch (cause) {
    return (cause as NodeJS.ErrnoException).code === 'ENOENT' ? {} : undefined
  }
}

export function readStored(file: string): ExternalMcpSettings {
  const { mode, stash } = readFields(file) ?? {}
  return {
    mode: isExternalMcpMode(mode) ? mode : null,
    stash: Array.isArray(stash) ? stash.filter(isStashedEntry) : [],
  }
}

/** The stash is the only copy of what was taken out of the user's files, so an unreadable file is never overwritten. */
export function moveAsideIfUnreadable(file: string): void {
  if (!readFields(file)) renameSync(file, `${file}.unreadable-${Date.now()}`)
}

/** For the user's eyes only: stashed entries may hold keys. */
export function writeStored(file: string, settings: ExternalMcpSettings): void {
  replaceFileSync(file, JSON.stringify(settings, null, 2), { mode: 0o600, draft: `${file}.${process.pid}.tmp` })
}
