import type { ActionOp } from './action-op.ts'
import { describeAction, presentTense } from './wording.ts'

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

/** The model writes: its words say more than any status. */
export const WRITING: LiveStatus = { statusKey: 'writing', lead: '' }

/** What a wait for the model's first answer is called after this much active time. */
const PLANNING_WAITS: { fromMs: number; status: LiveStatus }[] = [
  { fromMs: 12_000, status: { statusKey: 'waiting-still', lead: 'Still planning', detail: 'next moves…' } },
  { fromMs: 20_000, status: { statusKey: 'waiting-slow', lead: 'Taking longer', detail: 'than expected…' } },
  { fromMs: 45_000, status: { statusKey: 'waiting-long', lead: 'Always planning', detail: 'next moves…' } },
]

export const progressivePlanningWait = (elapsedMs: number): LiveStatus =>
  PLANNING_WAITS.findLast(({ fromMs }) => elapsedMs >= fromMs)?.status ?? PLANNING

/** When the wait changes its words next; nothing once it has its last ones. */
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
  /** The label of a call that the model is writing, or false while it streams text. */
  activity?: string | false
  waitReason?: WaitReason
  now?: number
}

/** The status of a run between two calls. */
export function resolveWaitingLive({ modelReached, startedAt, elapsed, activity, waitReason, now }: Wait): LiveStatus {
  if (waitReason) return WAIT_REASONS[waitReason]
  const status = activity && statusFromActivityLabel(activity)
  if (status) return status
  const waits = !modelReached && startedAt !== undefined
  return progressivePlanningWait(waits ? elapsed(startedAt, now ?? Date.now()) : 0)
}

/** Reads a label such as "Reading script…" back into its two parts. */
export function statusFromActivityLabel(label: string): LiveStatus | undefined {
  const [whole, lead, detail] = /^(\S+ing)\s+(.+)$/s.exec(label.trim()) ?? []
  return lead ? { statusKey: `activity:${whole}`, lead, detail } : undefined
}

/** The label of a call that begins; nothing for a verb that has no running form. */
export function liveActivityFromCall(tool: string, input: unknown): string | undefined {
  const { verb, target } = describeAction({ text: tool, toolInput: input })
  const running = presentTense(verb)
  if (running === 'Asking Questions') return running
  return running.endsWith('ing') || running === 'Delegating to'
    ? `${running} ${softLiveDetail(tool, target)}`
    : undefined
}

const WRITTEN_LABELS = new Map([
  ['propose_plan', 'Writing plan'],
  ['update_plan', 'Writing plan'],
  ['edit_script', 'Editing script'],
  ['look_game', 'Searching games'],
  ['cloud_read', 'Reading the live game'],
  ['cloud_write', 'Preparing a live game change'],
])

/** The label while the model still writes the call's input. */
export const liveActivityFromInputStart = (tool: string): string | undefined =>
  WRITTEN_LABELS.get(tool) ?? liveActivityFromCall(tool, {})

/** Targets that name nothing in particular, in lower case. */
const VAGUE_TARGET = new Set([
  '',
  'python in blender',
  'a blender model',
  'the blender scene',
  'a script',
  'an instance',
  'instance',
  'a task',
  'the place',
  'paths',
  'luau code',
  'an asset',
  'a model',
  'a layout template',
  'a button',
  'games',
  'a game link',
])

const SOFT_DETAILS = new Map(
  Object.entries({
    'script…': ['edit_script', 'script_read'],
    'Luau…': ['execute_luau'],
    'Python…': ['blender_run_python'],
    'Blender…': ['blender_import', 'blender_upload_image', 'blender_screenshot'],
    'sub-agent…': ['Agent'],
    'instance…': [
      'create_instance',
      'update_instance',
      'move_instance',
      'delete_instance',
      'inspect_instance',
      'read_instance',
    ],
    'asset…': [
      'insert_asset',
      'upload_image',
      'generate_model',
      'generate_material',
      'generate_texture',
      'segment_mesh',
      'view_assets',
    ],
    'layout…': ['deploy_layout_template'],
    'UI…': ['click_gui', 'ui_layout_check'],
    'paths…': ['glob'],
    'games…': ['look_game'],
    'live game…': ['cloud_read', 'cloud_write'],
    'assets…': ['search_asset'],
  }).flatMap(([detail, tools]) => tools.map((tool) => [tool, detail] as const)),
)

/** The target of a running call, or a word for its kind when the target says nothing. */
export const softLiveDetail = (tool: string, target: string): string =>
  VAGUE_TARGET.has(target.toLowerCase()) ? (SOFT_DETAILS.get(tool) ?? '…') : target

/** Their calls may take long, and their lead says so. */
export const LONG_PROGRESS_TOOLS: ReadonlySet<string> = new Set([
  'generate_model',
  'generate_material',
  'generate_texture',
  'segment_mesh',
  'blender_run_python',
  'blender_import',
  'blender_upload_image',
  'blender_screenshot',
  'insert_asset',
  'upload_image',
  'playtest',
  'play_input',
  'start_stop_play',
  'execute_luau',
  'visual_check',
  'ui_layout_check',
  'screen_capture',
  'deploy_layout_template',
  'Agent',
])

const STILL_AFTER_MS = 8000
const LONGER_AFTER_MS = 20_000

/** The lead of a call that has run this long in active time. */
export function progressiveLiveLead(lead: string, tool: string | undefined, elapsedMs: number): string {
  if (!tool || !LONG_PROGRESS_TOOLS.has(tool) || elapsedMs < STILL_AFTER_MS) return lead
  if (elapsedMs >= LONGER_AFTER_MS) return 'Taking longer'
  return lead === 'Delegating to' ? 'Still working with' : `Still ${lead.toLowerCase()}`
}

/** The status of a call that has run this long in active time, or that waits for the user. */
export function statusOfCall(op: ActionOp, elapsedMs: number, parked: boolean): LiveStatus {
  const { call, tool, verb, target, priorFailure } = op
  if (parked) return { statusKey: `waiting-review:${call.id}`, lead: PARKED_LIVE_LEAD, tool, parked }
  const lead = progressiveLiveLead(presentTense(verb), tool, elapsedMs)
  const detail = lead === 'Taking longer' ? 'than expected…' : softLiveDetail(tool, target)
  return { statusKey: call.id, lead, detail, tool, note: priorFailure }
}
