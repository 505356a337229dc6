import { sameItems } from '../../base/same-items.ts'
import { isCutOff, outcomeOf } from '../call-outcome.ts'
import { isMedia, type LogEntry } from '../log-entry.ts'
import { str, toolOf } from '../tool-call.ts'
import { type ActionOp, actionsOf, firstErrorLine, type RunItem } from './action-op.ts'
import { actionFamilyOf } from './categories.ts'
import { playtestErrorCount, playtestFailure, playtestRan, playtestSeconds } from './play-session.ts'
import {
  categoryOf,
  describeAction,
  HIDDEN_TRANSCRIPT_TOOL_NAMES,
  isRealAttemptTool,
  isStandaloneAction,
} from './tools.ts'

export type TranscriptStep =
  | { kind: 'note' | 'compaction' | 'screenshot' | 'motion' | 'suggest'; entry: LogEntry }
  | { kind: 'run'; items: RunItem[] }

export type ChildRows = ReadonlyMap<string, LogEntry[]>

interface ParentPartition {
  topLevel: LogEntry[]
  /** The rows of each subagent, under the id of the tool use that started it. */
  childrenByParent: ChildRows
}

const partitions = new WeakMap<readonly LogEntry[], ParentPartition>()

/** Returns the same object for the same list, so that views can compare it by identity. */
export function partitionByParent(rows: readonly LogEntry[]): ParentPartition {
  const known = partitions.get(rows)
  if (known) return known
  const topLevel: LogEntry[] = []
  const childrenByParent = new Map<string, LogEntry[]>()
  for (const row of rows) {
    const siblings = row.parentToolUseId ? childrenByParent.get(row.parentToolUseId) : topLevel
    if (siblings) siblings.push(row)
    else if (row.parentToolUseId) childrenByParent.set(row.parentToolUseId, [row])
  }
  const partition = { topLevel, childrenByParent }
  partitions.set(rows, partition)
  return partition
}

/** Leaves out calls that show outside the transcript, and their results. Returns the same list when it has none. */
export function filterChecklistToolEntries(rows: LogEntry[]): LogEntry[] {
  const isHidden = (row?: LogEntry) => row?.kind === 'tool-call' && HIDDEN_TRANSCRIPT_TOOL_NAMES.has(toolOf(row))
  const kept = rows.filter((row, i) => !isHidden(row) && !(row.kind === 'tool-result' && isHidden(rows[i - 1])))
  return kept.length === rows.length ? rows : kept
}

/** The same for the rows of every subagent. Returns the same map when nothing was left out. */
export function filterChecklistFromChildren(children: ChildRows): ChildRows {
  const kept = new Map([...children].map(([parent, rows]) => [parent, filterChecklistToolEntries(rows)]))
  return [...children].every(([parent, rows]) => kept.get(parent) === rows) ? children : kept
}

/** Leaves out the proposed plan that waits for the user, which has a card of its own. */
export function filterParkedPlanEntries(rows: LogEntry[], planToolUseId?: string): LogEntry[] {
  if (!planToolUseId) return rows
  return rows.filter(
    (row) => !(row.kind === 'tool-call' && row.toolUseId === planToolUseId && toolOf(row) === 'propose_plan'),
  )
}

const BRIEF_THOUGHT_MS = 3000
const BRIEF_THOUGHT_LENGTH = 400

/** Whether a thought is too small to be worth a row. */
export const isBriefThought = ({ durationMs, text }: LogEntry): boolean =>
  durationMs && durationMs > 0 ? durationMs < BRIEF_THOUGHT_MS : text.length < BRIEF_THOUGHT_LENGTH

const OPENS_AS_COMMAND = new Set(['execute_luau', 'blender_run_python', 'playtest'])

function expandableOf({ tool, category, result }: ActionOp): ActionOp['expandable'] {
  if (category === 'memory') return 'memory'
  if (category === 'edit') return result && !result.toolError ? 'edit' : undefined
  return OPENS_AS_COMMAND.has(tool) ? 'command' : undefined
}

const resultsOfPlans = new WeakMap<LogEntry, LogEntry>()

/**
 * When a run ends while its plan waits, the call that proposed the plan counts as done and not as cut off. The plan's
 * own row shows what became of the plan.
 */
function settledResult(call: LogEntry, result: LogEntry): LogEntry {
  if (toolOf(call) !== 'propose_plan' || !isCutOff(result)) return result
  const settled = resultsOfPlans.get(result) ?? { ...result, text: '', toolError: false }
  resultsOfPlans.set(result, settled)
  return settled
}

const knownOps = new WeakMap<LogEntry, ActionOp>()

/** Returns the same record for the same rows, so that a view is drawn again only when its rows have changed. */
export function buildActionOp(call: LogEntry, resultRow?: LogEntry, children?: ChildRows): ActionOp {
  const result = resultRow && settledResult(call, resultRow)
  const subEntries = children?.get(call.toolUseId ?? '')
  const known = knownOps.get(call)
  if (known && known.result === result && sameItems(known.subEntries ?? [], subEntries ?? [])) return known

  const tool = toolOf(call)
  const op: ActionOp = { call, result, tool, category: categoryOf(tool), ...describeAction(call), subEntries }
  op.expandable = expandableOf(op)
  if (result && playtestRan(op)) {
    const seconds = playtestSeconds(result.text, call)
    if (seconds !== undefined) op.target = `for ${seconds}s`
    op.playErrors = playtestErrorCount(result.text)
    op.playFailure = playtestFailure(result.text)
  }
  knownOps.set(call, op)
  return op
}

const CARD_STEPS = {
  compaction: 'compaction',
  'ui-screenshot': 'screenshot',
  'ui-motion': 'motion',
  'suggest-next-steps': 'suggest',
} as const

/** Folds the rows of an agent's turn into notes, cards and runs, each run one kind of work. */
export function buildTranscriptSteps(rows: readonly LogEntry[], children?: ChildRows): TranscriptStep[] {
  const steps: TranscriptStep[] = []
  let run: RunItem[] = []
  let lastThought: string | undefined
  const addRun = (items: RunItem[]) => {
    if (items.length > 0) steps.push({ kind: 'run', items })
  }
  const closeRun = () => {
    addRun(run)
    run = []
  }
  const addCard = (kind: keyof typeof CARD_STEPS, entry: LogEntry) => steps.push({ kind: CARD_STEPS[kind], entry })

  /** Puts the call into its run and gives the index of the first row after it. */
  const addCall = (call: LogEntry, index: number): number => {
    let after = index + 1
    while (isMedia(rows[after])) after++
    const media = rows.slice(index + 1, after)
    const next = rows[after]
    const result = next?.kind === 'tool-result' ? next : undefined

    const op = buildActionOp(call, result, children)
    const standalone = isStandaloneAction(call)
    const lastAction = run.findLastIndex((item) => item.kind === 'action')
    const open = run[lastAction]
    if (open?.kind === 'action' && (standalone || actionFamilyOf(open.op.category) !== actionFamilyOf(op.category))) {
      // The thoughts since the last call led to the new one, so they stay with it.
      addRun(run.slice(0, lastAction + 1))
      run = run.slice(lastAction + 1)
    }
    run.push({ kind: 'action', op })
    if (standalone || media.length > 0) closeRun()
    for (const row of media) addCard(row.kind as 'ui-screenshot' | 'ui-motion', row)
    return result ? after + 1 : after
  }

  let next = 0
  for (const [i, row] of rows.entries()) {
    if (i < next) continue
    switch (row.kind) {
      case 'thinking':
        if (isBriefThought(row)) break
        if (row.text !== lastThought) run.push({ kind: 'thought', entry: row })
        lastThought = row.text
        break
      case 'tool-call':
        next = addCall(row, i)
        lastThought = undefined
        break
      case 'assistant': {
        closeRun()
        lastThought = undefined
        const last = steps.at(-1)
        if (last?.kind !== 'note' || last.entry.text !== row.text) steps.push({ kind: 'note', entry: row })
        break
      }
      case 'compaction':
      case 'ui-screenshot':
      case 'ui-motion':
      case 'suggest-next-steps':
        closeRun()
        lastThought = undefined
        addCard(row.kind, row)
        break
      // Shown elsewhere, or together with its call.
      case 'tool-result':
      case 'plan':
      case 'plan-mode':
      case 'user':
      case 'continuation':
      case 'system':
        break
    }
  }
  closeRun()
  return foldRetries(steps)
}

const TARGET_FIELDS = ['target_file', 'path', 'instance_path', 'parent_path', 'endpoint']

/** Two scripts or instances of one name are told apart by their paths. */
const targetKey = ({ call }: ActionOp): string =>
  JSON.stringify([toolOf(call), describeAction(call), ...TARGET_FIELDS.map((field) => str(call, field))])

/** The call that retries a failed one: after a read any next call, after a change only the same change. */
function retryOf(op: ActionOp, later: readonly ActionOp[]): ActionOp | undefined {
  if (!isRealAttemptTool(op.tool)) return later[0]
  if (playtestRan(op)) return undefined
  const key = targetKey(op)
  return later.find((other) => other.tool === op.tool && targetKey(other) === key)
}

/** Hides failed calls that were retried. While the retry runs, its row shows the earlier error. */
export function foldRetries(steps: TranscriptStep[]): TranscriptStep[] {
  const ops = steps.flatMap((step) => (step.kind === 'run' ? actionsOf(step.items) : []))
  const dropped = new Set<ActionOp>()
  const failureBefore = new Map<ActionOp, string>()
  for (const [i, op] of ops.entries()) {
    const retry = outcomeOf(op.result) === 'failed' && retryOf(op, ops.slice(i + 1))
    if (!retry) continue
    dropped.add(op)
    failureBefore.set(
      retry,
      firstErrorLine(op.result?.text ?? '') ?? failureBefore.get(op) ?? 'The last attempt failed',
    )
  }
  if (dropped.size === 0) return steps

  return steps.flatMap((step): TranscriptStep | [] => {
    if (step.kind !== 'run') return step
    const items = step.items.flatMap((item): RunItem | [] => {
      if (item.kind === 'thought') return item
      if (dropped.has(item.op)) return []
      const priorFailure = failureBefore.get(item.op)
      return priorFailure && !item.op.result ? { kind: 'action', op: { ...item.op, priorFailure } } : item
    })
    return items.length > 0 ? { kind: 'run', items } : []
  })
}
