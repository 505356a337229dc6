import type { LogEntry } from '../../chat/log-entry.ts'

/** A part of the log that is drawn as one: a user's message, the agent's turn, or the place where plan mode began. */
export type LogGroup =
  { kind: 'user'; entry: LogEntry; index: number } | { kind: 'marker'; entry: LogEntry } | AgentGroup

export interface AgentGroup {
  kind: 'agent'
  block: LogEntry[]
  /** Where the block begins in the log. */
  blockStart: number
  /** The turn went on after a message that the user sent while it worked. */
  continued: boolean
}

export function groupLogIntoBlocks(log: readonly LogEntry[]): LogGroup[] {
  const groups: LogGroup[] = []
  for (const [index, entry] of log.entries()) {
    const last = groups.at(-1)
    if (entry.kind === 'user') {
      if (last?.kind === 'agent') last.continued = entry.midRun === true
      groups.push({ kind: 'user', entry, index })
    } else if (entry.kind === 'plan-mode') {
      groups.push({ kind: 'marker', entry })
    } else if (last?.kind === 'agent') {
      last.block.push(entry)
    } else {
      groups.push({ kind: 'agent', block: [entry], blockStart: index, continued: false })
    }
  }
  return groups
}

/** Gives unchanged blocks their previous list, by which the views know that they need not draw them again. */
export function reuseSettledBlocks(next: LogGroup[], previous: readonly LogGroup[]): LogGroup[] {
  const known = new Map(previous.flatMap((group) => (group.kind === 'agent' ? [[group.blockStart, group.block]] : [])))
  return next.map((group) => {
    const block = group.kind === 'agent' ? known.get(group.blockStart) : undefined
    if (group.kind !== 'agent' || block?.length !== group.block.length) return group
    return block.every((row, i) => row === group.block[i]) ? { ...group, block } : group
  })
}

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
