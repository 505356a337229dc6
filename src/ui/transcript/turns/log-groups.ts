import { sameItems } from '../../base/same-items.ts'
import { beginsTurn, isCompactRequest, type LogEntry } from '../log-entry.ts'

/** A part of the log that is drawn as one: a user's message, the agent's turn, or the place where plan mode began. */
export type LogGroup =
  { kind: 'user'; entry: LogEntry; index: number } | { kind: 'marker'; entry: LogEntry } | AgentGroup

export interface AgentGroup {
  kind: 'agent'
  block: LogEntry[]
  /** The id of the row before it, by which the turn is known also while it has no rows of its own. */
  after?: string
  /** The model that the user's message was for, to which the turn answers. */
  modelId?: string
  /** The group goes on with a turn after a message that the user sent while the agent worked. */
  continued: boolean
  /** The turn goes on in the next group, after such a message. */
  goesOn: boolean
}

/** With the agent at work, its turn is there before its first row. */
export function groupLogIntoBlocks(log: readonly LogEntry[], isAtWork = false): LogGroup[] {
  const groups: LogGroup[] = []
  let modelId: string | undefined
  const answer = (block: LogEntry[], after?: string): AgentGroup => {
    return { kind: 'agent', block, after, modelId, continued: false, goesOn: false }
  }

  for (const [i, entry] of log.entries()) {
    const last = groups.at(-1)
    if (entry.kind === 'user') {
      if (last?.kind === 'agent') last.continued = entry.midRun === true
      groups.push({ kind: 'user', entry, index: i })
      // A message that joined a run is answered by the model that is at work there.
      modelId = entry.model ?? modelId
    } else if (entry.kind === 'plan-mode') {
      groups.push({ kind: 'marker', entry })
    } else if (last?.kind === 'agent' && !isCompactRequest(entry)) {
      last.block.push(entry)
    } else {
      groups.push(answer([entry], log[i - 1]?.id))
    }
  }
  if (!isAtWork) return groups

  const runStart = groups.findLastIndex((group) =>
    group.kind === 'agent' ? group.block.some(isCompactRequest) : beginsTurn(group.entry),
  )
  for (const group of groups.slice(runStart + 1)) {
    if (group.kind === 'agent') group.goesOn = group.continued
  }
  const last = groups.at(-1)
  if (last && last.kind !== 'agent') groups.push(answer([], last.entry.id))
  return groups
}

function isSameGroup(one: LogGroup, other?: LogGroup): boolean {
  if (one.kind === 'user') return other?.kind === 'user' && one.entry === other.entry && one.index === other.index
  if (one.kind === 'marker') return other?.kind === 'marker' && one.entry === other.entry
  return (
    other?.kind === 'agent' &&
    one.after === other.after &&
    one.modelId === other.modelId &&
    one.continued === other.continued &&
    one.goesOn === other.goesOn &&
    sameItems(one.block, other.block)
  )
}

/** Reuses the previous records of unchanged groups, so that their views are not drawn again. */
export const reuseSettledBlocks = (next: LogGroup[], previous: readonly LogGroup[]): LogGroup[] =>
  next.map((group, i) => {
    const before = previous[i]
    return before && isSameGroup(group, before) ? before : group
  })

const numbered = (steps: readonly string[]) => steps.map((step, i) => `${i + 1}. ${step}`)

/** A plan as plain text, for the clipboard. */
export const planCopyText = (summary: string, steps: readonly string[]): string =>
  [summary, ...numbered(steps)].filter(Boolean).join('\n')

/** What a turn's copy button copies: its words, else its plan. */
export function buildTurnCopyText(block: readonly LogEntry[], planFallback = ''): string {
  const words = block.filter(({ kind }) => kind === 'assistant').map(({ text }) => text)
  const said = words.join('\n\n').trim() || planFallback.trim()
  const plan = said ? undefined : block.findLast(({ kind }) => kind === 'plan')
  return plan ? planCopyText(plan.planSummary || plan.text, plan.planSteps ?? []) : said
}
