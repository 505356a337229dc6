import type { DiffCounts, SeenImage } from './agent-events.ts'
import type { NextStepTask, PlanDocument, PlanStepStatus } from './plans.ts'
import type { ShowResultBlock } from './result-cards.ts'
import { shorten } from './text.ts'
import { bareToolName } from './tool-names.ts'

/** Files the chats that belong to no project; shown as "Unsorted". */
export const UNCONNECTED_ID = 'unconnected'
export const UNCONNECTED_NAME = 'Unsorted'
export const NEW_CHAT_TITLE = 'New chat'

/** The text under which the page sends a message that is only pictures. */
export const IMAGE_ONLY = 'See the attached image(s).'

/** The results of calls that were not carried out. By these texts the transcript knows them again. */
export const CALL_REJECTED = 'Rejected by user'
export const CALL_STOPPED = 'Run stopped'
export const CALL_DISCONNECTED = 'Studio disconnected'
/** How the result of a proposed plan begins when the user has discarded the plan. */
export const CALL_PLAN_DISCARDED = 'The user discarded this plan.'
export const CALL_PLAN_LEFT = 'The user left plan mode, so this plan is discarded.'
/** The result of a call that may have run: nobody saw it end. */
export const CALL_UNKNOWN = 'No result recorded'
/** Ends a result of which the chat holds only the beginning. */
export const RESULT_CUT_NOTE = '\n…[truncated]'

/** The last row of a run that was cut off. */
export const RUN_STOPPED = 'Stopped'
export const RUN_DISCONNECTED = 'Stopped: Studio disconnected'

/** What a message may carry beside its text; the page decides, the store copies it unchanged. */
export interface ChatMessageExtras extends Partial<PlanDocument> {
  toolError?: boolean
  /** With `toolError`: the call went to Studio, and no answer came back. */
  outcomeUnknown?: boolean
  runId?: string
  model?: string
  toolInput?: unknown
  /** On a "plan" row the plan's id. */
  toolUseId?: string
  parentToolUseId?: string
  durationMs?: number
  /** How long the work stood still since the row before, as while a card waited for the user. */
  pausedMs?: number
  /** Of an applied script edit; older messages have only the counts. */
  diffStat?: DiffCounts & { targetFile?: string; editCount?: number }
  stoppedByUser?: boolean
  midRun?: boolean
  rawError?: string
  retryTask?: string
  screenshotId?: string
  mimeType?: string
  motionId?: string
  frameCount?: number
  planStatuses?: PlanStepStatus[]
  /** "unanswered": the application was quit while the plan waited, and cannot build it any more. */
  planStatus?: 'pending' | 'approved' | 'discarded' | 'unanswered'
  tasks?: NextStepTask[]
  offerAction?: 'new_chat' | 'enable_3d'
  resultTitle?: string
  resultBlocks?: ShowResultBlock[]
  attachments?: { id: string; mimeType: string }[]
  seenImages?: SeenImage[]
}

export interface ChatMessage extends ChatMessageExtras {
  id: string
  role: string
  text: string
  createdAt: number
  /** The runtime's chain entry on which this user message's run ended. */
  chainUuid?: string
  /** The changes that the agent was told of with this message. When the message is undone, it has to be told again. */
  toldChanges?: UntoldChanges[]
}

/** Calls that changed the place without the knowledge of the agent's session. */
export interface UntoldChanges {
  /** Missing for the changes that an undo has left, whose run is no longer in the chat. */
  runId?: string
  /** Calls that took effect while the agent was cut off. */
  made?: string[]
  /** Calls whose outcome is unknown: they may have taken effect. */
  unknown?: string[]
  /** Calls of undone turns whose changes the undo could not take back. */
  left?: string[]
}

/** The calls of undone turns whose changes are still in the place, or may be. */
export type LeftByUndo = Pick<UntoldChanges, 'left' | 'unknown'>

/** The model gets this many characters of a call's input and of its result, enough to recognise the call. */
const CALL_EXCERPT = 300

/** A call as the agent is told of it. */
export const callText = (name: string, input: unknown, result?: string): string =>
  [`${bareToolName(name)} ${shorten(JSON.stringify(input ?? {}), CALL_EXCERPT)}`]
    .concat(result ? shorten(result, CALL_EXCERPT) : [])
    .join(' → ')

export interface ChatRecord {
  id: string
  projectId: string
  projectName: string
  title: string
  placeKey?: string
  placeName?: string
  createdAt: number
  updatedAt: number
  messages: ChatMessage[]
  agentSessionId?: string
  /** Every session that the agent has had for the chat. They are deleted with the chat. */
  agentSessions?: string[]
  /** The session holds more than the chat does: the next run goes on from this chain entry. */
  agentResumeAt?: string
  /** The changes that the agent is told of with the chat's next message. */
  untoldChanges?: UntoldChanges[]
  unread?: boolean
}

export type ChatFields = Omit<ChatRecord, 'messages'>

/** What the page gets of a chat that it has changed. All messages of a long chat would hold it up for seconds. */
export function withoutMessages(chat: ChatRecord | undefined): ChatFields | undefined {
  if (!chat) return undefined
  const { messages: _messages, ...fields } = chat
  return fields
}

export interface ChatSummary {
  id: string
  projectId: string
  projectName: string
  title: string
  createdAt: number
  updatedAt: number
  messageCount: number
  unread: boolean
  errored: boolean
}

export interface AppendMessageRequest extends ChatMessageExtras {
  chatId: string
  role: string
  text: string
  clientId?: string
  placeKey?: string
  placeName?: string
}

export type PlanDocumentPatch = Partial<PlanDocument> & Pick<ChatMessageExtras, 'planStatuses' | 'planStatus'>

/** A Studio place, linked to a project by its project key. */
export interface PlaceLink {
  key: string
  name: string
}

export interface ChatGroup {
  projectId: string
  projectName: string
  chats: ChatSummary[]
  places?: PlaceLink[]
}

export interface ProjectRecord {
  id: string
  name: string
  places: PlaceLink[]
  createdAt: number
  updatedAt: number
}

export interface ResolvePlaceRequest {
  key: string
  name?: string
  fromKeys?: string[]
  autoCreateIfNone?: boolean
}
