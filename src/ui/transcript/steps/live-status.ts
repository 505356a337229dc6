import type { OrbState } from '../../effects/orb/states.ts'
import type { ActionOp } from './action-op.ts'
import { describeAction, type LiveWords, LONG_PROGRESS_TOOLS, orbOf, wordsWhileWritten } from './tools.ts'
import { presentTense, VERBS } from './verbs.ts'
import type { Action } from './wording.ts'

/** The line at the bottom of a running turn: what the agent does right now, or what it waits for. */
export interface LiveStatus {
  /** A new key is a new line; the same key only changes its words. */
  statusKey: string
  lead: string
  detail?: string
  /** The tool of a call that runs. */
  tool?: string
  /** The call waits for the user's word. */
  parked?: boolean
  /** What went wrong in the attempt that the call repeats. */
  note?: string
}

/** The lead while a call waits for the user's word. */
export const PARKED_LIVE_LEAD = 'Waiting for you'

export const PLANNING: LiveStatus = { statusKey: 'planning', lead: 'Planning', detail: 'next moves…' }

/** No status while the model writes, since its text is shown. */
export const WRITING: LiveStatus = { statusKey: 'writing', lead: '' }

/** The words for a wait for the model's first reply, by active time. */
const PLANNING_WAITS: { fromMs: number; status: LiveStatus }[] = [
  { fromMs: 12_000, status: { statusKey: 'waiting-still', lead: 'Still planning', detail: 'next moves…' } },
  { fromMs: 20_000, status: { statusKey: 'waiting-slow', lead: 'Taking longer', detail: 'than expected…' } },
  { fromMs: 45_000, status: { statusKey: 'waiting-long', lead: 'Always planning', detail: 'next moves…' } },
]

export const progressivePlanningWait = (elapsedMs: number): LiveStatus =>
  PLANNING_WAITS.findLast(({ fromMs }) => elapsedMs >= fromMs)?.status ?? PLANNING

/** When the wait changes its words next; undefined once it has its last ones. */
export const nextPlanningWaitAt = (elapsedMs: number): number | undefined =>
  PLANNING_WAITS.find(({ fromMs }) => fromMs > elapsedMs)?.fromMs

export type WaitReason = 'network' | 'provider' | 'startup'

const WAIT_REASONS: Record<WaitReason, LiveStatus> = {
  network: { statusKey: 'waiting-network', lead: 'Waiting', detail: 'for connection' },
  provider: { statusKey: 'waiting-provider', lead: 'Reaching', detail: 'the model ' },
  startup: { statusKey: 'waiting-startup', lead: 'Starting', detail: 'up' },
}

const WAIT_KEYS = new Set(
  [PLANNING, ...PLANNING_WAITS.map(({ status }) => status), ...Object.values(WAIT_REASONS)].map(
    ({ statusKey }) => statusKey,
  ),
)

/** Whether nothing is being done: such a lead is drawn in the normal weight. */
export const isWaitStatusKey = (statusKey: string): boolean => WAIT_KEYS.has(statusKey)

interface Wait {
  /** The model has answered in this run. */
  modelReached: boolean
  startedAt?: number
  /** Active milliseconds between two times. */
  elapsed: (anchor: number, end: number) => number
  /** What a call does that has begun. */
  activity?: LiveWords
  waitReason?: WaitReason
  now?: number
}

/** The status of a run between two calls. */
export function resolveWaitingLive({ modelReached, startedAt, elapsed, activity, waitReason, now }: Wait): LiveStatus {
  if (waitReason) return WAIT_REASONS[waitReason]
  if (activity) return { statusKey: `activity:${activity.lead} ${activity.detail}`, ...activity }
  const waits = !modelReached && startedAt !== undefined
  return progressivePlanningWait(waits ? elapsed(startedAt, now ?? Date.now()) : 0)
}

/** Shown while the agent asks the user. */
export const ASKING: LiveWords = { lead: 'Asking', detail: 'Questions' }

/** What stands after the lead while the call runs. */
const liveDetail = ({ vague, target }: Action): string => vague ?? (target || '…')

/** What the agent does once a call has begun; undefined for a verb that has no running form. */
export function liveActivityFromCall(tool: string, input: unknown): LiveWords | undefined {
  const action = describeAction({ text: tool, toolInput: input })
  if (action.verb === VERBS.ask) return ASKING
  const { running } = action.verb
  return running ? { lead: running, detail: liveDetail(action) } : undefined
}

/** The same while the model still writes the call's input. */
export const liveActivityFromInputStart = (tool: string): LiveWords | undefined =>
  wordsWhileWritten(tool) ?? liveActivityFromCall(tool, {})

const STILL_AFTER_MS = 8000
const LONGER_AFTER_MS = 20_000

/** The words for a call that has run this long in active time. */
function wordsOfCall(op: ActionOp, elapsedMs: number): LiveWords {
  const isLong = LONG_PROGRESS_TOOLS.has(op.tool)
  if (isLong && elapsedMs >= LONGER_AFTER_MS) return { lead: 'Taking longer', detail: 'than expected…' }
  const running = presentTense(op.verb)
  const { stillRunning = `Still ${running.toLowerCase()}` } = op.verb
  return { lead: isLong && elapsedMs >= STILL_AFTER_MS ? stillRunning : running, detail: liveDetail(op) }
}

/** The status of a call that has run this long in active time, or that waits for the user. */
export function statusOfCall(op: ActionOp, elapsedMs: number, parked: boolean): LiveStatus {
  const { call, tool, priorFailure } = op
  if (parked) return { statusKey: `waiting-review:${call.id}`, lead: PARKED_LIVE_LEAD, tool, parked }
  return { statusKey: call.id, ...wordsOfCall(op, elapsedMs), tool, note: priorFailure }
}

const WAIT_ORB = new Map<string, OrbState>([
  ['planning', 'composing'],
  ['writing', 'composing'],
  ['waiting-still', 'weaving'],
  ['waiting-network', 'connecting'],
  ['waiting-provider', 'connecting'],
])

/** The orb of a live status; none while the user has to decide. */
export function orbStateForLive({
  statusKey,
  tool = '',
  parked,
}: Pick<LiveStatus, 'statusKey' | 'tool' | 'parked'>): OrbState | undefined {
  if (parked || statusKey.startsWith('waiting-review')) return undefined
  const waiting = WAIT_ORB.get(statusKey)
  if (waiting) return waiting
  return statusKey.startsWith('waiting-') ? 'breathing' : orbOf(tool)
}
