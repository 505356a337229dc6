import { createStore } from '../../base/store.ts'
import { type ActionOp, actionsOf, type RunItem } from './action-op.ts'
import type { TranscriptStep } from './step-model.ts'

/** The shortest time that a finished call stays in the live status line, so that it can be read. */
const MIN_TOOL_STATUS_MS = 900
const MIN_TOOL_STATUS_PARALLEL_MS = 320
/** Calls that began this close together count as one burst. */
const PARALLEL_CLUSTER_MS = 600

const settled = new Set<string>()

/** How many calls were noted as done. Its changes redraw what shows the running calls. */
export const settledCount = createStore(0)

/** Notes a call whose tool is done although its result is still on the way, as in a parallel batch. */
export function markToolSettled(toolUseId: string): void {
  settled.add(toolUseId)
  settledCount.set(settled.size)
}

/** Whether the call has no turn in the live status line: it shows itself elsewhere, or is done. */
const isSkippedLiveRunAction = ({ call, result, category }: ActionOp): boolean =>
  category === 'delegate' || (!result && settled.has(call.toolUseId ?? ''))

export interface LiveActionQueue {
  /** The item whose call is the live one, or -1. */
  liveIdx: number
  /** When the live call gives its place to the next one; infinite while it still runs. */
  leaveAt: number
}

/**
 * The one call of a run that shows as live at this moment. Calls may finish within milliseconds: each stays for a
 * moment, and those of one burst leave together.
 */
export function computeLiveActionQueue(items: readonly RunItem[], now = Date.now()): LiveActionQueue {
  const queued = items.flatMap((item, index) =>
    item.kind === 'action' && !isSkippedLiveRunAction(item.op) ? { index, ...item.op } : [],
  )
  let freeAt = 0
  let start = 0
  for (let first = queued[start]; first; first = queued[start]) {
    const { index, call, result } = first
    const showFrom = Math.max(freeAt, call.createdAt)
    if (!result) {
      return now >= showFrom ? { liveIdx: index, leaveAt: Infinity } : { liveIdx: -1, leaveAt: showFrom }
    }
    const isNear = (other?: (typeof queued)[number]) =>
      other !== undefined && other.call.createdAt - call.createdAt <= PARALLEL_CLUSTER_MS
    let end = start + 1
    while (isNear(queued[end]) && queued[end]?.result) end++

    const hold = isNear(queued[start + 1]) ? MIN_TOOL_STATUS_PARALLEL_MS : MIN_TOOL_STATUS_MS
    const finishedAt = Math.max(...queued.slice(start, end).map((one) => one.result?.createdAt ?? 0))
    freeAt = Math.max(finishedAt, showFrom + hold)
    if (now < freeAt) return { liveIdx: index, leaveAt: freeAt }
    start = end
  }
  return { liveIdx: -1, leaveAt: freeAt }
}

const isRunning = (item: RunItem): boolean =>
  item.kind === 'action' && !item.op.result && !isSkippedLiveRunAction(item.op)

/** The first of the last steps in which a call may still run: the model asks for several at once, of any kind. */
export function firstStepAtWork(steps: readonly TranscriptStep[]): number {
  const lastOther = steps.findLastIndex(({ kind }) => kind !== 'run')
  const first = steps.findIndex((step, i) => i > lastOther && step.kind === 'run' && step.items.some(isRunning))
  return first < 0 ? steps.length - 1 : first
}

/** What is done of a run, and what runs beside the live call. */
export function splitRun(items: readonly RunItem[], live?: ActionOp): { done: RunItem[]; beside: ActionOp[] } {
  const index = items.findIndex((item) => item.kind === 'action' && item.op === live)
  const rest = items.slice(index + 1)
  return {
    done: index < 0 ? items.filter((item) => !isRunning(item)) : items.slice(0, index),
    beside: actionsOf(rest.filter(isRunning)),
  }
}
