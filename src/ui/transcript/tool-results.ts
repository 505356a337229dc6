import { isMedia, type LogEntry } from './log-entry.ts'

const isResultOf = (result: LogEntry, call?: LogEntry) =>
  call?.kind === 'tool-call' && call.toolUseId === result.toolUseId

/**
 * Puts each tool result right behind its call, wherever it arrived; one whose call is missing goes to the end. Returns
 * the list itself when every result is in its place.
 */
export function reorderStrandedToolResults(rows: LogEntry[]): LogEntry[] {
  const kept: LogEntry[] = []
  const stranded = new Map<string, LogEntry[]>()
  for (const row of rows) {
    if (row.kind !== 'tool-result' || !row.toolUseId || isResultOf(row, kept.at(-1))) kept.push(row)
    else stranded.set(row.toolUseId, [...(stranded.get(row.toolUseId) ?? []), row])
  }
  if (stranded.size === 0) return rows

  const ordered = kept.flatMap((row) => {
    const id = row.kind === 'tool-call' && row.toolUseId
    const results = id && stranded.get(id)
    if (!results) return row
    stranded.delete(id)
    return [row, ...results]
  })
  return [...ordered, ...[...stranded.values()].flat()]
}

/**
 * Finds the results of calls by their index. Earlier versions stored calls without an id: their result stands right
 * behind them.
 */
export function resultsIn(rows: readonly LogEntry[]): (index: number) => LogEntry | undefined {
  const results = new Map(rows.filter(({ kind }) => kind === 'tool-result').map((row) => [row.toolUseId, row]))
  return (index) => {
    const id = rows[index]?.toolUseId
    if (id) return results.get(id)
    const next = rows.find((row, i) => i > index && !isMedia(row))
    return next?.kind === 'tool-result' && !next.toolUseId ? next : undefined
  }
}
