import { isThrownError } from '../../../shared/output-errors.ts'
import { countOf } from '../../../shared/text.ts'
import { bareToolName } from '../../../shared/tool-names.ts'
import { outcomeOf } from '../call-outcome.ts'
import type { LogEntry } from '../log-entry.ts'
import { str, type ToolCall, toolInput } from '../tool-call.ts'
import { type ActionOp, actionsOf, type RunItem } from './action-op.ts'

// Only Orvane's own tools play the game: a tool of another server may bear the same name.
const isPlaytest = ({ call }: ActionOp) => bareToolName(call.text) === 'playtest'
const isPlaySwitch = ({ call }: ActionOp) => bareToolName(call.text) === 'start_stop_play'
const succeeded = (op: ActionOp) => outcomeOf(op.result) === 'done'

const VERDICT = /^Verification: (FAILED|INCOMPLETE) \(\d+ passed, (\d+) failed\)/

/** What a playtest came to that ran and did not pass. */
export function playtestFailure(resultText: string): string | undefined {
  const [, status, failed] = VERDICT.exec(resultText) ?? []
  return Number(failed) > 0 ? `${countOf(Number(failed), 'check')} failed` : status?.toLowerCase()
}

/** Whether the game was played, whatever its checks found. */
export const playtestRan = (op: ActionOp): boolean =>
  isPlaytest(op) && (succeeded(op) || playtestFailure(op.result?.text ?? '') !== undefined)

const PLAYTEST_HEADER = /^playtest \(.*?\):\s*/im
/** Stands on every line that a check prints. The id in it is of use to the tool only. */
const CHECK_MARK = /\[ORVANE_TEST:[\w-]+:(\w+)\]/g
/** The line by which the tool knows that its check of the place is through. */
const LINT_END_MARK = /^\[LINT\] checked:[\w-]+$\n?/m
const CLEAN_UP_NOTE = /Harness scripts removed\.[\s\S]*$/i

/** What a playtest has found and the game has printed, without the tool's notes to itself. */
export const playtestOutput = (resultText = ''): string =>
  resultText
    .replace(PLAYTEST_HEADER, '')
    .replace(CLEAN_UP_NOTE, '')
    .replace(LINT_END_MARK, '')
    .replace(CHECK_MARK, '[$1]')
    .trim()

/** The tool's own lines speak of errors, too. */
const TOOL_LINE = /^\s*(?:Verification:|playtest \(|\(console read failed|screenshot at |Harness )/i

export const playtestErrorCount = (resultText = ''): number =>
  resultText
    .split('\n')
    .filter(isThrownError)
    .filter((line) => !TOOL_LINE.test(line)).length

/** How long a playtest ran, in whole seconds. */
export function playtestSeconds(resultText: string, call: Pick<ToolCall, 'toolInput'>): number | undefined {
  const told = /playtest \((\d+(?:\.\d+)?)s/i.exec(resultText)?.[1]
  const asked = toolInput(call).timeout_seconds
  const seconds = Number(told ?? (typeof asked === 'number' ? asked : str(call, 'timeout_seconds')))
  return Number.isFinite(seconds) ? Math.round(seconds) : undefined
}

export const errorCountText = (errors: number): string => (errors === 0 ? 'no errors' : countOf(errors, 'error'))

export interface PlaySegment {
  /** Done while the game ran. */
  play: boolean
  /** The game still runs. */
  live: boolean
  items: RunItem[]
}

/** Separates what happened while the game ran from everything else. */
export function segmentRunItemsForPlay(items: readonly RunItem[], generating = true): PlaySegment[] {
  const segments: PlaySegment[] = []
  let inPlay = false
  const add = (play: boolean, item: RunItem) => {
    const last = segments.at(-1)
    if (last?.play === play) last.items.push(item)
    else segments.push({ play, live: false, items: [item] })
  }

  for (const item of items) {
    if (item.kind === 'thought') {
      add(inPlay, item)
    } else if (!isPlaySwitch(item.op)) {
      add(inPlay || isPlaytest(item.op), item)
    } else if (toolInput(item.op.call).is_start === true) {
      inPlay = !item.op.result || succeeded(item.op)
      add(true, item)
    } else {
      add(inPlay || segments.at(-1)?.play === true, item)
      if (succeeded(item.op)) inPlay = false
    }
  }
  if (!generating) return segments
  const last = segments.at(-1)
  return segments.map((segment) => {
    const stillOn = (inPlay && segment === last) || actionsOf(segment.items).some((op) => isPlaytest(op) && !op.result)
    return { ...segment, live: segment.play && stillOn }
  })
}

/** The playtest, when the segment holds nothing else and it ran to its end. */
export function playtestOnlyOp(items: readonly RunItem[]): ActionOp | undefined {
  const [op, second] = actionsOf(items)
  return op && !second && playtestRan(op) ? op : undefined
}

export function playSegmentWantsCard(items: readonly RunItem[]): boolean {
  const ops = actionsOf(items)
  return ops.length > 1 || ops.some((op) => isPlaytest(op) && !op.result) || playtestOnlyOp(items) !== undefined
}

const CLIENT_TOOLS = ['user_keyboard_input', 'user_mouse_input', 'character_navigation']

/** The side of the game that a step ran on. */
export function playRealmFromCall(call: LogEntry): 'Server' | 'Client' | undefined {
  const realm = toolInput(call).datamodel_type
  if (realm === 'Server' || realm === 'Client') return realm
  return CLIENT_TOOLS.includes(bareToolName(call.text)) ? 'Client' : undefined
}

export interface PlaySessionHeader {
  lead: 'Playtest' | 'Play'
  detail: string
  status: 'live' | 'ok' | 'error'
}

export function playSessionHeader(items: readonly RunItem[], live: boolean): PlaySessionHeader {
  const ops = actionsOf(items)
  const playtest = ops.findLast(isPlaytest)
  if (!playtest) {
    const lead = ops.some(isPlaySwitch) ? 'Play' : 'Playtest'
    return live ? { lead, detail: 'in session', status: 'live' } : { lead, detail: 'done', status: 'ok' }
  }
  const { call, result } = playtest
  if (!result) return { lead: 'Playtest', detail: live ? 'running' : 'finished', status: live ? 'live' : 'ok' }
  if (!playtestRan(playtest)) {
    return {
      lead: 'Playtest',
      detail: outcomeOf(result) === 'unknown' ? 'interrupted' : 'did not run',
      status: 'error',
    }
  }
  const seconds = playtestSeconds(result.text, call)
  const errors = playtestErrorCount(result.text)
  const failure = playtestFailure(result.text)
  const errorText = (errors > 0 || !failure) && errorCountText(errors)
  const detail = [seconds !== undefined && `for ${seconds}s`, failure, errorText].filter(Boolean).join(' · ')
  return { lead: 'Playtest', detail, status: failure || errors > 0 ? 'error' : 'ok' }
}
