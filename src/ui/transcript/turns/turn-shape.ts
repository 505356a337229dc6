import { RUN_STOPPED } from '../../../shared/chats.ts'
import { isCutOff } from '../call-outcome.ts'
import { isCompactRequest, isMedia, type LogEntry } from '../log-entry.ts'
import {
  type ChildRows,
  filterChecklistFromChildren,
  filterChecklistToolEntries,
  filterParkedPlanEntries,
  partitionByParent,
} from '../steps/step-model.ts'
import { isDelegateCall } from '../steps/tools.ts'
import { toolOf } from '../tool-call.ts'

export interface TurnSituation {
  /** The turn that runs now. */
  inProgress: boolean
  /** The turn went on after a message that the user sent while it worked. */
  continued: boolean
  /** More work is announced than the rows show: a checklist stands open, or the model writes a call. */
  worksOn: boolean
  planParkedToolUseId?: string
  /** A call that waits for the user, other than a proposed plan. */
  parkedActionToolUseId?: string
}

/** How the rows of a turn are read: what led to what, and what is the answer. */
export interface TurnShape {
  /** The steps of the work. */
  work: LogEntry[]
  children: ChildRows
  /** The answer, several rows in a row joined into one. */
  reply?: LogEntry
  /** Pictures and clips that stand under the answer. */
  media: LogEntry[]
  /** Cards under the answer: offers, results, and the newest next steps. */
  suggestions: LogEntry[]
  /** What the system said at the end, such as why the turn broke off. */
  notices: LogEntry[]
  /** When the user stopped the turn. The line above its work says so, and no notice. */
  stoppedAt?: number
  /** An error ended the turn: what it said on the way is no answer. */
  failed: boolean
  /** How many subagents the stop cut off. */
  cutOff: number
  /** The turn is over, and nothing in it waits for anybody. */
  ended: boolean
  /** The turn ended without an answer. It gets a line that says so, or it would look broken off. */
  endsSilently: boolean
}

const isSuggestion = ({ kind }: LogEntry) => kind === 'suggest-next-steps'
const isWork = ({ kind }: LogEntry) => kind === 'tool-call' || kind === 'tool-result' || kind === 'thinking'

export function shapeOfTurn(block: readonly LogEntry[], situation: TurnSituation): TurnShape {
  const { inProgress, continued, worksOn, planParkedToolUseId, parkedActionToolUseId } = situation
  const { topLevel, childrenByParent } = partitionByParent(block)
  const rows = filterParkedPlanEntries(topLevel, planParkedToolUseId)
  const bodyEnd = rows.findLastIndex(({ kind }) => kind !== 'system') + 1
  const notices = rows.slice(bodyEnd)
  // A compaction that was stopped or failed must not read "Compacted".
  const body = rows.slice(notices.length > 0 && isCompactRequest(rows[0]) ? 1 : 0, bodyEnd)
  const stop = notices.find(({ text }) => text === RUN_STOPPED)
  const failed = notices.length > 0 && !stop
  const ended = !continued && !inProgress && !planParkedToolUseId && !parkedActionToolUseId

  // While the turn still works, its last words are a remark on the way, not the answer.
  const stillWorks = inProgress && !planParkedToolUseId && (worksOn || rows.some(isWork))
  let last = continued || stillWorks || (failed && rows.some(isWork)) ? -1 : lastWords(body)
  if (last < 0 && ended && notices.length === 0)
    last = body.findLastIndex(({ kind, text }) => kind === 'assistant' && text.trim())
  const { start, reply } = continuedReply(body, last)

  const suggested = body.filter(isSuggestion)
  const cards = suggested.filter(({ offerAction, resultBlocks }) => offerAction || resultBlocks)
  const nextSteps = suggested.findLast((row) => !cards.includes(row))
  const work = filterChecklistToolEntries(
    body.filter(
      (row, i) =>
        !isSuggestion(row) &&
        !(
          reply &&
          ((i >= start && i <= last) || isMedia(row) || (row.kind === 'assistant' && row.text === reply.text))
        ),
    ),
  )
  const suggestions = nextSteps ? [...cards, nextSteps] : cards
  return {
    work,
    children: filterChecklistFromChildren(childrenByParent),
    reply,
    media: reply ? body.filter(isMedia) : [],
    suggestions,
    notices: notices.filter((row) => row !== stop || work.length === 0),
    stoppedAt: stop?.createdAt,
    failed,
    cutOff: stop ? countCutOff(rows) : 0,
    ended,
    endsSilently:
      ended && work.length > 0 && !reply && notices.length === 0 && suggestions.length === 0 && endsInWork(topLevel),
  }
}

/** The last thing said, unless work followed it. */
function lastWords(body: readonly LogEntry[]): number {
  const last = body.findLastIndex((row) => row.kind !== 'thinking' && !isMedia(row) && !isSuggestion(row))
  return body[last]?.kind === 'assistant' ? last : -1
}

/** An answer may come in several messages: each is a paragraph of it, and what came twice is said once. */
function continuedReply(body: readonly LogEntry[], last: number): { start: number; reply?: LogEntry } {
  const row = body[last]
  if (!row) return { start: -1 }
  const start = body.findLastIndex(({ kind }, i) => i < last && kind !== 'assistant') + 1
  const texts = body.slice(start, last + 1).map(({ text }) => text)
  if (texts.length === 1) return { start, reply: row }
  return { start, reply: { ...row, text: texts.filter((text, i) => text !== texts[i - 1]).join('\n\n') } }
}

function countCutOff(rows: readonly LogEntry[]): number {
  const answered = new Set(
    rows
      .filter((row) => row.kind === 'tool-result' && !isCutOff(row) && !row.stoppedByUser)
      .map(({ toolUseId }) => toolUseId),
  )
  return rows.filter((row) => isDelegateCall(row) && !(row.toolUseId && answered.has(row.toolUseId))).length
}

/** What these tools did shows in a card of its own. */
const NO_OUTCOME_LINE_TOOLS = new Set([
  'ask_question',
  'propose_plan',
  'update_plan',
  'enter_plan_mode',
  'read_plan',
  'task_list',
  'suggest_next_steps',
])

function endsInWork(rows: readonly LogEntry[]): boolean {
  const last = rows.at(-1)
  if (last?.kind !== 'tool-call' && last?.kind !== 'tool-result') return false
  if (last.toolError) return false
  const call =
    last.kind === 'tool-call'
      ? last
      : rows.find(({ kind, toolUseId }) => kind === 'tool-call' && toolUseId === last.toolUseId)
  return !call || !NO_OUTCOME_LINE_TOOLS.has(toolOf(call))
}

/** How long the work of a turn took until `endAt`, without the pauses in it. */
export function workedMs(block: readonly LogEntry[], work: readonly LogEntry[], endAt: number): number {
  const firstRowAt = Math.min(...work.map(({ createdAt }) => createdAt))
  const during = block.filter(({ createdAt }) => createdAt > firstRowAt && createdAt <= endAt)
  return during.reduce((worked, { pausedMs = 0 }) => worked - pausedMs, endAt - workStartedAt(work))
}

/** When the work began: a thought counts from its start, not from its end. */
export const workStartedAt = (rows: readonly LogEntry[]): number =>
  rows.length === 0
    ? 0
    : Math.min(...rows.map(({ kind, createdAt, durationMs = 0 }) => createdAt - (kind === 'thinking' ? durationMs : 0)))
