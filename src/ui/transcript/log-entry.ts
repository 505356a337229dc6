import type { ChatMessage } from '../../shared/chats.ts'

export type LogKind =
  | 'user'
  | 'assistant'
  | 'thinking'
  | 'tool-call'
  | 'tool-result'
  | 'ui-screenshot'
  | 'ui-motion'
  | 'suggest-next-steps'
  | 'plan'
  | 'plan-mode'
  | 'compaction'
  /** A further run went on with the turn after it had been cut off. */
  | 'continuation'
  | 'system'

export interface MessageImage {
  id: string
  mimeType: string
  /** Known for images sent from this page; those of a stored message are fetched by id. */
  previewUrl?: string
}

/**
 * One row of a chat's log: a stored message, or one that is about to be stored. A change makes a new row in its place;
 * views compare rows by identity.
 */
export interface LogEntry extends Omit<ChatMessage, 'role' | 'attachments' | 'rawError' | 'retryTask'> {
  kind: LogKind
  attachments?: MessageImage[]
  /** Came in while the panel was open, so its text may still appear letter by letter. */
  live?: boolean
  /** The text was already on screen while it streamed. */
  streamed?: boolean
}

/** A picture or clip, which comes between a call and its result. */
export const isMedia = (row?: LogEntry): boolean => row?.kind === 'ui-screenshot' || row?.kind === 'ui-motion'

/** A compaction that the user asked for is a run of its own, and so a turn of its own. */
export const isCompactRequest = (row?: LogEntry): boolean => row?.kind === 'compaction' && row.runId !== undefined

/** The row with which a turn begins. */
export const beginsTurn = (row: LogEntry): boolean => (row.kind === 'user' && !row.midRun) || isCompactRequest(row)
