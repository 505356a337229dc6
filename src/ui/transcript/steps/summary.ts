/*
 * Turns the calls of a run into one line of clauses and a count of changed lines. The ops are
 * split by outcome first: the settled ones are worded by category, in the order of CATEGORY_ORDER,
 * and the failed, unknown and cancelled ones follow as one clause per outcome. A clause is a pair
 * of functions, for a single op and for several, and clauseText picks between them. Clauses
 * without text are dropped before the first letters get their case, since that depends on which
 * clause comes first.
 */
import { outcomeOf } from '../call-outcome.ts'
import { toolInput } from '../tool-call.ts'
import type { ActionOp } from './action-op.ts'
import { type ActionCategory, CATEGORY_ORDER } from './categories.ts'
import { showsAsFailed } from './tools.ts'
import { VERBS } from './verbs.ts'
import { callNoun } from './wording.ts'

export interface SummaryClause {
  /**
   * The four extra values are outcomes rather than kinds of action, and their clauses come after
   * those of the categories.
   */
  category: ActionCategory | 'not-passed' | 'failed' | 'unknown' | 'cancelled'
  text: string
}

/** What a settled run did, in a line. */
export interface ActionSummary {
  clauses: SummaryClause[]
  /** Lines added and removed by its edits. */
  added: number
  removed: number
}

/**
 * Words a single play call. A call that sends input is worded by its target, as in “sent mouse
 * input”, and an empty target becomes “play input”.
 */
function onePlayClause({ tool, call, target }: ActionOp): string {
  if (tool === 'start_stop_play') return toolInput(call).is_start ? 'started playtest' : 'stopped playtest'
  return tool === 'playtest' ? `playtested ${target}` : `sent ${target || 'play input'}`
}

type Clause = [one: (op: ActionOp) => string, several: (count: number, ops: ActionOp[]) => string]

/**
 * Compares verbs by identity, so an op has to carry the very object from VERBS. One edit among
 * creations is enough to call them all edits: a created and an edited script read “Edited 2
 * files”.
 */
const editVerb = (ops: ActionOp[]) => (ops.every(({ verb }) => verb === VERBS.create) ? VERBS.create : VERBS.edit).done

/** Names a single call as its row does. */
const asWorded = ({ verb, target }: ActionOp) => `${verb.done.toLowerCase()} ${target}`

const CLAUSES: Record<ActionCategory, Clause> = {
  edit: [(op) => `${editVerb([op])} ${op.target}`, (n, ops) => `${editVerb(ops)} ${n} files`],
  file: [(op) => `explored ${op.target}`, (n) => `explored ${n} files`],
  search: [() => 'searched once', (n) => `searched ${n} times`],
  docs: [() => 'read 1 doc', (n) => `read ${n} docs`],
  luau: [({ target, vague }) => (vague ? 'ran Luau' : `ran Luau (${target})`), (n) => `ran Luau ${n} times`],
  play: [onePlayClause, (n) => `playtested ${n} times`],
  instance: [asWorded, (n) => `changed ${n} instances`],
  command: [() => 'ran 1 command', (n) => `ran ${n} commands`],
  delegate: [(op) => `delegated “${op.target}”`, (n) => `delegated ${n} tasks`],
  asset: [({ target, vague }) => `added ${vague ? '1 asset' : target}`, (n) => `added ${n} assets`],
  view: [() => 'took 1 screenshot', (n) => `took ${n} screenshots`],
  share: [(op) => `shared ${op.target || 'UI'}`, (n) => `shared ${n} times`],
  memory: [() => 'updated memory', (n) => `updated memory ${n} times`],
  questions: [() => 'asked clarifying questions', (n) => `asked clarifying questions ${n} times`],
  plan: [() => 'proposed a plan', (n) => `proposed ${n} plans`],
}

/** Tools for which the words of their category would be untrue. */
const TOOL_CLAUSES = new Map<string, Clause>([
  ['blender_run_python', [asWorded, (n) => `ran Python in Blender ${n} times`]],
  ['generate_texture', [asWorded, (n) => `re-textured ${n} meshes`]],
  ['segment_mesh', [asWorded, (n) => `split ${n} meshes`]],
  ['cloud_write', [asWorded, (n) => `changed the live game ${n} times`]],
  ['find_icons', CLAUSES.search],
  ['find_textures', CLAUSES.search],
  ['find_look', CLAUSES.search],
  ['click_gui', [asWorded, (n) => `clicked ${n} times`]],
  ['ui_layout_check', [() => 'measured the UI layout', (n) => `measured the UI layout ${n} times`]],
  ['memory_read', [() => 'read memory', (n) => `read memory ${n} times`]],
  ['enter_plan_mode', [() => 'switched to plan mode', () => 'switched to plan mode']],
  ['update_plan', [() => 'updated the plan', (n) => `updated the plan ${n} times`]],
])

/**
 * The fallback works on null and undefined only, so an empty noun stays empty.
 */
const subjectOf = (op: ActionOp) => callNoun(op) ?? op.target

const NOT_PASSED: Clause = [() => '1 did not pass', (n) => `${n} did not pass`]
const UNKNOWN: Clause = [(op) => `outcome unknown for ${subjectOf(op)}`, (n) => `outcome unknown for ${n} actions`]
/**
 * A call without a subject, such as a question, falls back to its verb.
 */
const FAILED: Clause = [
  (op) => `attempted ${subjectOf(op) || op.verb.done.toLowerCase()}`,
  (n) => `attempted ${n} actions`,
]
const CANCELLED: Clause = [(op) => `cancelled ${subjectOf(op)}`, (n) => `cancelled ${n} actions`]

/**
 * Returns undefined for no ops, so that the clause drops out instead of counting zero.
 */
function clauseText([one, several]: Clause, ops: ActionOp[]): string | undefined {
  const [op] = ops
  if (!op) return undefined
  return ops.length === 1 ? one(op) : several(ops.length, ops)
}

/**
 * The outcome is checked before the error flag, so a call that never ran is cancelled even if it
 * carries an error. A playtest that ran but did not pass stays settled: it counts under its
 * category and again under “did not pass”.
 */
function groupOf({ tool, result, playFailure }: ActionOp): 'settled' | 'failed' | 'unknown' | 'cancelled' {
  const outcome = outcomeOf(result)
  if (outcome === 'never-run') return 'cancelled'
  if (outcome === 'unknown') return 'unknown'
  return showsAsFailed(tool, result?.toolError) && !playFailure ? 'failed' : 'settled'
}

function categoryClause(category: ActionCategory, ops: ActionOp[]): string {
  // The clause objects serve as group keys by identity, which is why tools that share
  // CLAUSES.search are counted together.
  const clauseOf = (op: ActionOp) => TOOL_CLAUSES.get(op.tool) ?? CLAUSES[category]
  // The set keeps the order in which the clauses first appear. In one category, find_icons,
  // find_look and get_studio_state give “searched 2 times, ran 1 command”. No ops give an empty
  // string.
  return [...new Set(ops.map(clauseOf))]
    .map((clause) =>
      clauseText(
        clause,
        ops.filter((op) => clauseOf(op) === clause),
      ),
    )
    .join(', ')
}

export function summarizeActions(ops: readonly ActionOp[]): ActionSummary {
  const inGroup = (group: ReturnType<typeof groupOf>) => ops.filter((op) => groupOf(op) === group)
  const settled = inGroup('settled')

  const clauses = [
    ...CATEGORY_ORDER.map((category) => ({
      category,
      text: categoryClause(
        category,
        settled.filter((op) => op.category === category),
      ),
    })),
    {
      category: 'not-passed' as const,
      text: clauseText(
        NOT_PASSED,
        settled.filter((op) => op.playFailure),
      ),
    },
    { category: 'failed' as const, text: clauseText(FAILED, inGroup('failed')) },
    { category: 'unknown' as const, text: clauseText(UNKNOWN, inGroup('unknown')) },
    { category: 'cancelled' as const, text: clauseText(CANCELLED, inGroup('cancelled')) },
  ].flatMap(({ category, text }) => (text ? { category, text } : []))

  // Sums over settled edits only, so a failed or cancelled edit adds nothing, and an edit without
  // a diffStat counts as 0.
  const lines = (count: 'added' | 'removed') =>
    settled.reduce((sum, { category, result }) => sum + (category === 'edit' ? (result?.diffStat?.[count] ?? 0) : 0), 0)
  return {
    clauses: clauses.map(({ category, text }, i) => {
      // Some wordings start with a capital, such as those from editVerb, and others do not.
      // Setting the first letter here makes the joined line read as one sentence, and the rest of
      // the text keeps its case because it may hold names.
      const first = text.charAt(0)
      return { category, text: (i === 0 ? first.toUpperCase() : first.toLowerCase()) + text.slice(1) }
    }),
    added: lines('added'),
    removed: lines('removed'),
  }
}
