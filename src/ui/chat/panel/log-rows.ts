import type { AppendMessageRequest, ChatMessage } from '../../../shared/chats.ts'
import type { LogEntry, LogKind } from '../../transcript/log-entry.ts'
import { reorderStrandedToolResults, toolCallHasResult } from '../../transcript/tool-results.ts'

/** What a row may carry beside its text. */
export type RowFields = Partial<Omit<LogEntry, 'id' | 'kind' | 'text' | 'createdAt'>>

/** The row as the stored chat takes it: without what only matters on screen. */
export function messageOfRow(row: LogEntry): Omit<AppendMessageRequest, 'chatId'> {
  const { id, kind, createdAt: _, live: __, streamed: ___, chainUuid: ____, attachments, ...fields } = row
  return {
    ...fields,
    clientId: id,
    role: kind,
    ...(attachments && { attachments: attachments.map(({ id, mimeType }) => ({ id, mimeType })) }),
  }
}

/** Errors have no row: they stand above the composer. */
export const rowOfMessage = ({ role, rawError: _, retryTask: __, ...message }: ChatMessage): LogEntry => ({
  ...message,
  kind: role as LogKind,
})

/**
 * Where a thought belongs that comes in only now: before the reply and the open calls to which it led. A subagent's
 * thoughts stand in the order in which they come.
 */
export function thinkingInsertIndex(rows: readonly LogEntry[], parentToolUseId?: string): number {
  if (parentToolUseId) return rows.length
  const afterCalls = rows.findLastIndex(({ kind }) => kind !== 'assistant')
  return rows.findLastIndex((row, i) => i <= afterCalls && (row.kind !== 'tool-call' || toolCallHasResult(rows, i))) + 1
}

/** Gives every call that was never answered a result, so that none seems to run on. */
export function settleUnresolvedToolCalls(
  rows: LogEntry[],
  resultOf: (call: LogEntry) => LogEntry,
  isLeftOpen: (call: LogEntry) => boolean,
): LogEntry[] {
  const answered = new Set(rows.map(({ kind, toolUseId }) => (kind === 'tool-result' ? toolUseId : undefined)))
  const isOpen = (row: LogEntry, i: number) =>
    row.kind === 'tool-call' &&
    !isLeftOpen(row) &&
    !(row.toolUseId ? answered.has(row.toolUseId) : toolCallHasResult(rows, i))
  const results = rows.filter(isOpen).map(resultOf)
  return results.length > 0 ? reorderStrandedToolResults([...rows, ...results]) : rows
}
