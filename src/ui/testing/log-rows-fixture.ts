import type { LogEntry, LogKind } from '../transcript/log-entry.ts'

let count = 0

/** Rows of a chat for tests and the gallery, a second apart unless they say when they came. */
export function row(kind: LogKind, text = '', more: Partial<LogEntry> = {}): LogEntry {
  count++
  return { id: `row-${count}`, kind, text, createdAt: count * 1000, ...more }
}

export const call = (tool: string, toolInput: unknown = {}, more: Partial<LogEntry> = {}): LogEntry =>
  row('tool-call', tool, { toolInput, toolUseId: `use-${count + 1}`, ...more })

export const result = (text = 'ok', more: Partial<LogEntry> = {}): LogEntry => row('tool-result', text, more)

export const failure = (text: string): LogEntry => result(text, { toolError: true })

/** A thought long enough to be shown. */
export const thought = (text = 'I should look at the door first.', durationMs = 12_000): LogEntry =>
  row('thinking', text, { durationMs })
