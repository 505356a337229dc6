import type { AppendMessageRequest, ChatMessage } from '../../../shared/chats.ts'
import { isCompleted, normalizeTodoItems } from '../../../shared/checklist.ts'
import { fieldsOf } from '../../../shared/outside-data.ts'
import type { TodoItem } from '../../../shared/plans.ts'
import { missingResultOf, outcomeOf, rejectionNoteOf } from '../../transcript/call-outcome.ts'
import { beginsTurn, type LogEntry, type LogKind } from '../../transcript/log-entry.ts'
import { toolOf } from '../../transcript/tool-call.ts'
import { reorderStrandedToolResults, resultsIn } from '../../transcript/tool-results.ts'
import { parseError } from '../errors.ts'
import { filterHistoryForDisplay } from './repeated-errors.ts'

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

/** The line that a failed turn keeps. It stands for the stored error, whose own place is above the composer. */
export function failureRow(
  rows: readonly LogEntry[],
  { id, runId, createdAt, text, rawError = text }: Omit<ChatMessage, 'role'>,
): LogEntry | undefined {
  const last = rows.findLast((row) => row.runId || row.kind === 'system')
  // The error is of no run, or a line says already how the run ended.
  if (!runId || last?.runId !== runId) return undefined
  return { id, kind: 'system', text: `Failed: ${parseError(rawError).friendly}`, createdAt }
}

/** The rows of a stored chat. Only calls of the run that is still going are left without a result. */
export function rowsOfChat(messages: readonly ChatMessage[], liveRunId?: string): LogEntry[] {
  const rows: LogEntry[] = []
  for (const message of filterHistoryForDisplay(messages)) {
    const { role, rawError: _, retryTask: __, ...fields } = message
    const row = role === 'error' ? failureRow(rows, message) : { ...fields, kind: role as LogKind }
    if (row) rows.push(row)
  }
  const liveFrom = liveRunId ? rows.findLastIndex(beginsTurn) : rows.length
  const live = new Set(rows.slice(Math.max(0, liveFrom)))
  const results = openCalls(rows)
    .filter((call) => !live.has(call))
    .map((call) => ({ ...settlingRow(call), createdAt: call.createdAt }))
  return reorderStrandedToolResults([...rows, ...results])
}

/** The agent's latest checklist, unless all of it is done. */
export function unfinishedChecklist(rows: readonly LogEntry[]): TodoItem[] | undefined {
  const resultAt = resultsIn(rows)
  const call = rows.findLast(
    (row, i) => row.kind === 'tool-call' && toolOf(row) === 'task_list' && outcomeOf(resultAt(i)) === 'done',
  )
  const items = normalizeTodoItems(fieldsOf(call?.toolInput).items)
  return items.every(isCompleted) ? undefined : items
}

/** They are done once the user has answered them. */
const ANSWERED_CALLS = new Set(['ask_question', 'propose_plan'])

/** What the user has told the agent in its cards: answers to questions and plans, and notes to rejected changes. */
export function answersIn(rows: readonly LogEntry[]): string[] {
  const resultAt = resultsIn(rows)
  return rows.flatMap((row, i) => {
    const result = row.kind === 'tool-call' && resultAt(i)
    if (!result) return []
    const isAnswered = ANSWERED_CALLS.has(toolOf(row)) && outcomeOf(result) === 'done'
    return isAnswered || rejectionNoteOf(result) ? result.text : []
  })
}

/** The calls that have no result. */
export function openCalls(rows: readonly LogEntry[]): LogEntry[] {
  const resultAt = resultsIn(rows)
  return rows.filter((row, i) => row.kind === 'tool-call' && row.toolUseId && !resultAt(i))
}

/** The result row for a call whose run ended without one. */
export const settlingRow = (call: LogEntry, cutOffText?: string): Omit<LogEntry, 'createdAt'> => ({
  id: `settle-${call.id}`,
  kind: 'tool-result',
  toolUseId: call.toolUseId,
  parentToolUseId: call.parentToolUseId,
  ...missingResultOf(call, cutOffText),
})
