import { toolInput } from '../tool-call.ts'
import { type ActionOp, isDiscarded } from './action-op.ts'
import { type ActionCategory, CATEGORY_ORDER } from './categories.ts'
import { showsAsFailed } from './wording.ts'

export interface SummaryClause {
  category: ActionCategory | 'failed' | 'cancelled'
  text: string
}

/** What a settled run did, in a line. */
export interface ActionSummary {
  clauses: SummaryClause[]
  /** Lines added and removed by its edits. */
  added: number
  removed: number
}

const isVagueAsset = (target: string) => /^(?:an asset|a model)?$/i.test(target)

function onePlayClause({ tool, call, target }: ActionOp): string {
  if (tool === 'start_stop_play') return toolInput(call).is_start ? 'started playtest' : 'stopped playtest'
  return tool === 'playtest' ? `playtested ${target}` : `sent ${target || 'play input'}`
}

type Clause = [one: (op: ActionOp) => string, several: (count: number, ops: ActionOp[]) => string]

const editVerb = (ops: ActionOp[]) => (ops.every((op) => op.verb === 'Created') ? 'Created' : 'Edited')

const CLAUSES: Record<ActionCategory, Clause> = {
  edit: [(op) => `${editVerb([op])} ${op.target}`, (n, ops) => `${editVerb(ops)} ${n} files`],
  file: [(op) => `explored ${op.target}`, (n) => `explored ${n} files`],
  search: [() => 'searched once', (n) => `searched ${n} times`],
  docs: [() => 'read 1 doc', (n) => `read ${n} docs`],
  luau: [
    ({ target }) => (target && target !== 'Luau code' ? `ran Luau (${target})` : 'ran Luau'),
    (n) => `ran Luau ${n} times`,
  ],
  play: [onePlayClause, (n) => `playtested ${n} times`],
  instance: [(op) => `${op.verb.toLowerCase()} ${op.target}`, (n) => `changed ${n} instances`],
  command: [() => 'ran 1 command', (n) => `ran ${n} commands`],
  delegate: [(op) => `delegated “${op.target}”`, (n) => `delegated ${n} tasks`],
  asset: [({ target }) => `added ${isVagueAsset(target) ? '1 asset' : target}`, (n) => `added ${n} assets`],
  view: [() => 'took 1 screenshot', (n) => `took ${n} screenshots`],
  share: [(op) => `shared ${op.target || 'UI'}`, (n) => `shared ${n} times`],
  memory: [() => 'updated memory', (n) => `updated memory ${n} times`],
  questions: [() => 'asked clarifying questions', (n) => `asked clarifying questions ${n} times`],
  plan: [() => 'proposed a plan', (n) => `proposed ${n} plans`],
}

const FAILED: Clause = [(op) => `attempted ${op.target || op.verb.toLowerCase()}`, (n) => `attempted ${n} actions`]
const CANCELLED: Clause = [(op) => `cancelled ${op.target}`, (n) => `cancelled ${n} actions`]

function clauseText([one, several]: Clause, ops: ActionOp[]): string | undefined {
  const [op] = ops
  if (!op) return undefined
  return ops.length === 1 ? one(op) : several(ops.length, ops)
}

export function summarizeActions(ops: readonly ActionOp[]): ActionSummary {
  const discarded = ops.filter(isDiscarded)
  const failed = ops.filter((op) => !isDiscarded(op) && showsAsFailed(op.tool, op.result?.toolError))
  const settled = ops.filter((op) => !discarded.includes(op) && !failed.includes(op))

  const clauses = [
    ...CATEGORY_ORDER.map((category) => {
      const text = clauseText(
        CLAUSES[category],
        settled.filter((op) => op.category === category),
      )
      return { category, text }
    }),
    { category: 'failed' as const, text: clauseText(FAILED, failed) },
    { category: 'cancelled' as const, text: clauseText(CANCELLED, discarded) },
  ].flatMap(({ category, text }) => (text ? { category, text } : []))

  const lines = (count: 'added' | 'removed') =>
    settled.reduce((sum, { category, result }) => sum + (category === 'edit' ? (result?.diffStat?.[count] ?? 0) : 0), 0)
  return {
    clauses: clauses.map(({ category, text }, i) => {
      const first = text.charAt(0)
      return { category, text: (i === 0 ? first.toUpperCase() : first.toLowerCase()) + text.slice(1) }
    }),
    added: lines('added'),
    removed: lines('removed'),
  }
}
