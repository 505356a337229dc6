import type { ReviewEvent } from './reviews.ts'

/** An image that a tool returned, kept in the screenshot store. */
export interface SeenImage {
  id: string
  mimeType: string
}

export interface DiffCounts {
  added: number
  removed: number
}

export interface RunMeter {
  tokens: { input: number; output: number; cacheRead: number; cacheCreation: number; total: number }
  /** The provider key's spend during the run; null when it could not be read. */
  dollarsAuthoritative: number | null
  /** The runtime's own estimate for the run's last leg. */
  dollarsSdkEstimate: number | null
}

/** Where in its session a run ended that was stopped or failed. */
export interface EarlyEnd {
  chainUuid?: string
  /**
   * The next run has to go on from `chainUuid`. After it, the session may hold a message that the chat does not show as
   * read, or the report of a failed request.
   */
  isResumePoint?: true
}

/** One event of a run's stream. The last one is "done", "stopped" or "error"; an "error" may be followed by "done". */
export type AgentEvent =
  | { type: 'session'; sessionId: string }
  | { type: 'context-compacted'; trigger: string }
  /** The model has read these messages, in this order. */
  | { type: 'user-message-consumed'; messageIds: string[] }
  | { type: 'text-start' }
  | { type: 'thinking-start' }
  | { type: 'tool-input-start'; name: string; toolUseId: string }
  | { type: 'text-delta'; text: string }
  | { type: 'thinking-delta'; text: string }
  /** The connection to the model broke. Its message begins anew, and what has streamed in so far is to be dropped. */
  | { type: 'stream-abandoned' }
  | { type: 'assistant-text'; text: string; parentToolUseId?: string }
  | { type: 'thinking'; text: string; durationMs: number; parentToolUseId?: string }
  | { type: 'context'; tokens: number }
  | { type: 'tool-call'; name: string; input: unknown; toolUseId: string; parentToolUseId?: string }
  | {
      type: 'tool-result'
      isError: boolean
      preview: string
      diffStat?: DiffCounts & { targetFile: string; editCount: number }
      toolUseId?: string
      parentToolUseId?: string
      seenImages?: SeenImage[]
      stoppedByUser?: true
      outcomeUnknown?: true
    }
  | { type: 'waiting'; reason: 'provider' | 'network' | 'startup' }
  /** "refused": the run never began, and its message was not taken. */
  | ({ type: 'error'; message: string; reason?: 'no-progress' | 'disconnect' | 'refused' } & EarlyEnd)
  | ({ type: 'stopped' } & EarlyEnd)
  | {
      type: 'done'
      finalText: string
      meter: RunMeter
      numTurns: number
      durationMs: number
      usedTools: boolean
      /** The runtime's chain entry on which the run ended; a later run can resume from it. */
      chainUuid?: string
    }

export type RunEvent = AgentEvent | ReviewEvent

const FROM_MODEL: ReadonlySet<RunEvent['type']> = new Set([
  'text-start',
  'text-delta',
  'assistant-text',
  'thinking-start',
  'thinking-delta',
  'thinking',
  'tool-input-start',
  'tool-call',
])
/** The event shows that the model has answered. Until then, a Stop gives the user's message back. */
export const isFromModel = ({ type }: RunEvent): boolean => FROM_MODEL.has(type)

export interface AgentEventEnvelope {
  runId: string
  /** Counts the run's events. One that belongs to no run has none. */
  seq?: number
  event: RunEvent
}

/** A message that the user sent while the run worked. */
export interface MidRunMessage {
  /** The id of the row that the message becomes once the model has read it. */
  id: string
  text: string
}

/** A run that an earlier page started, for the page that now opens the run's chat. */
export interface JoinedRun {
  runId: string
  /** The stored chat holds the events up to this one. */
  seq: number
  /** In the order in which the model will read them. */
  unread: MidRunMessage[]
  /** The model has answered already. */
  isAnswered: boolean
  /** How long its cards have waited for the user since the chat's last row. */
  pausedMs?: number
}

export interface RunImage {
  /** Base64. */
  data: string
  mimeType: string
}

export interface RunRequest {
  task: string
  model: string
  mode: string
  sessionId?: string
  chatId?: string
  /** The entry of the session after which the run goes on. */
  resumeAt?: string
  allowAll?: boolean
  runId?: string
  effort?: 'low' | 'medium' | 'high'
  thinking?: boolean
  panelId?: string
  images?: RunImage[]
  /** Honoured by development builds only, as is `preferLocalApiKey`. */
  allowWithoutStudio?: boolean
  preferLocalApiKey?: boolean
}

/**
 * Lets the agent go on with a turn that was cut off. As the task of a run it continues the chat's last turn in its
 * session, without a new message of the user.
 */
export const AUTO_CONTINUE_PROMPT =
  "Continue from where you left off. Your previous turn ended before you finished — keep working on the user's request."

/** Stands before the reason why a run was refused, when that reason is written for the user. */
export const RUN_REFUSED = 'Run refused: '
