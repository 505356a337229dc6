/*
 * Checks how the log rows of one agent turn become transcript steps. Small lists of rows go
 * through buildTranscriptSteps, and the steps are shortened to strings so that a table can compare
 * order and grouping at once. A second table looks at failed calls, which are hidden once a later
 * call retries them. The last tests cover the filters and the parting of subagent rows that work
 * on lists before steps are built, and there object identity is part of what is checked.
 */
import { expect, test } from 'vitest'
import { call, failure, result, row, thought } from '../../testing/log-rows-fixture.ts'
import type { LogEntry } from '../log-entry.ts'
import { actionsOf } from './action-op.ts'
import {
  buildTranscriptSteps,
  filterChecklistFromChildren,
  filterChecklistToolEntries,
  partitionByParent,
  type TranscriptStep,
} from './step-model.ts'

const note = (text: string) => row('assistant', text)
/**
 * A picture row counts as media, so addCall skips it while looking for a call's result and adds
 * its card after the run.
 */
const shot = () => row('ui-screenshot', 'Lobby')
const read = () => call('script_read', { target_file: 'game.Main' })
/**
 * The script is fixed, so two of these calls have the same target key and the second can count as
 * a retry of the first. A read needs no such match, since any next call follows it up.
 */
const edit = () => call('edit_script', { target_file: 'game.Door' })
const play = (is_start: boolean) => call('start_stop_play', { is_start })

/** Each step in short: a run as its items, a thought as "…". */
const outline = (steps: TranscriptStep[]) =>
  steps.map((step) =>
    step.kind === 'run'
      ? step.items.map((item) => (item.kind === 'thought' ? '…' : item.op.tool)).join(' ')
      : `[${step.kind}]`,
  )

// Each case gives a title, the rows and the expected outline, where one string is one step. A run
// ends when the family of work changes, and thoughts after its last call move on with the new
// call: read, thought, edit gives "script_read" and "… edit_script". A duration decides whether a
// thought is brief before its length does, so 900 characters thought in 2500 ms are left out,
// while without a duration 399 characters are too few and 400 are enough.
test.each<[string, LogEntry[], string[]]>([
  [
    'reads, searches and look-ups share a run',
    [read(), result(), call('glob'), result(), call('docs_search'), result()],
    ['script_read glob docs_search'],
  ],
  [
    'Luau runs alone',
    [read(), result(), call('execute_luau'), result(), read(), result()],
    ['script_read', 'execute_luau', 'script_read'],
  ],
  [
    'a thought goes with the call that it led to',
    [read(), result(), thought('a'), edit(), result()],
    ['script_read', '… edit_script'],
  ],
  ['thoughts alone take the next call, whatever it is', [thought('a'), thought('b'), edit()], ['… … edit_script']],
  ['a thought between two reads stays with them', [read(), result(), thought(), read()], ['script_read … script_read']],
  [
    'the same thought twice in a row counts once',
    [thought('a'), thought('a'), read(), thought('a')],
    ['… script_read …'],
  ],
  ['thoughts too small to read are left out', [thought('x'.repeat(900), 2500), row('thinking', 'x'.repeat(399))], []],
  ['a long thought without a duration is shown', [row('thinking', 'x'.repeat(400))], ['…']],
  ['the same note twice in a row counts once', [note('Hi'), note('Hi'), note('Ho')], ['[note]', '[note]']],
  [
    'play starts alone, and what follows in the game shares a run',
    [play(true), result(), call('play_input'), result(), play(false), result()],
    ['start_stop_play', 'play_input start_stop_play'],
  ],
  [
    'a picture taken during a call follows its run',
    [read(), result(), call('visual_check'), shot(), result('seen'), read()],
    ['script_read', 'visual_check', '[screenshot]', 'script_read'],
  ],
  ['a plan row parts nothing', [read(), result(), row('plan', 'Doors'), read()], ['script_read script_read']],
  [
    'cards stand between runs',
    [read(), row('compaction', 'auto'), row('ui-motion'), row('suggest-next-steps'), row('system', 'Stopped')],
    ['script_read', '[compaction]', '[motion]', '[suggest]'],
  ],
])('%s', (_, rows, expected) => {
  expect(outline(buildTranscriptSteps(rows))).toEqual(expected)
})

// Toolmakers' pictures can arrive before the answer, so the result is not always the row right
// after its call.
test('a call keeps its result although a picture came between', () => {
  const answer = result('seen')
  const [run] = buildTranscriptSteps([call('visual_check'), shot(), answer])
  // The check on the kind narrows the union for TypeScript. If the first step were no run, the
  // value would be false and the assertion would fail. Comparing with toBe shows that the result
  // row is passed on and not copied.
  expect(run?.kind === 'run' && actionsOf(run.items)[0]?.result).toBe(answer)
})

/**
 * Longer than an error line may be: the case below expects 89 of these 120 characters and an
 * ellipsis, 90 in all.
 */
const long = 'x'.repeat(120)

// An expected entry is a tool name, followed by the earlier error if the op carries one. That
// error shows only while the retry has no result, so read, failure, read, result leaves a bare
// "script_read". An empty error takes over the one before it: "gone" and then "" still shows
// "gone" on the third read. Changes need the same tool and target, and unknown outcomes, playtests
// with a verdict and refusals by the user stay as rows of their own.
test.each<[string, LogEntry[], string[]]>([
  ['a read that was repeated', [read(), failure('\n no such script \n'), read()], ['script_read: no such script']],
  ['a repeated read that is done', [read(), failure('gone'), read(), result()], ['script_read']],
  ['the last failure', [read(), result(), edit(), failure('old_string not found')], ['script_read', 'edit_script']],
  ['a long error', [read(), failure(long), read()], [`script_read: ${long.slice(0, 89)}…`]],
  ['a silent error', [read(), failure(' '), read()], ['script_read: The last attempt failed']],
  ['a silent error after a telling one', [read(), failure('gone'), read(), failure(''), read()], ['script_read: gone']],
  ['a read before other work', [read(), failure('gone'), call('execute_luau')], ['execute_luau: gone']],
  ['a change before other work', [edit(), failure('gone'), call('execute_luau')], ['edit_script', 'execute_luau']],
  [
    'a change that was repeated',
    [edit(), failure('gone'), read(), result(), edit()],
    ['script_read', 'edit_script: gone'],
  ],
  [
    'a change before one of another script of that name',
    [
      call('edit_script', { target_file: 'game.A.Main' }),
      failure('gone'),
      call('edit_script', { target_file: 'game.B.Main' }),
    ],
    ['edit_script', 'edit_script'],
  ],
  [
    'a change that may have been applied',
    [edit(), result('lost', { toolError: true, outcomeUnknown: true }), edit()],
    ['edit_script', 'edit_script'],
  ],
  [
    'a playtest that did not pass',
    [call('playtest'), failure('Verification: FAILED (0 passed, 6 failed).'), call('playtest')],
    ['playtest', 'playtest'],
  ],
  [
    'a call that the user sent back',
    [edit(), failure('Rejected by user: make it red'), edit()],
    ['edit_script', 'edit_script'],
  ],
])('retries: %s', (_, rows, expected) => {
  // Ops are gathered across all runs because a retry can stand in another run than the call that
  // failed, as with a read followed by Luau.
  const ops = buildTranscriptSteps(rows).flatMap((step) => (step.kind === 'run' ? actionsOf(step.items) : []))
  expect(ops.map((op) => (op.priorFailure ? `${op.tool}: ${op.priorFailure}` : op.tool))).toEqual(expected)
})

// Both values come out of the result's text: 12.4s becomes "for 12s", and "1 error" becomes a
// count of 1.
test('a playtest shows how long it ran and what failed', () => {
  const done = result('Verification: FAILED\nplaytest (12.4s, 1 error):\nMain:4: attempt to index nil\n')
  const [run] = buildTranscriptSteps([call('playtest'), done])
  expect(run?.kind === 'run' && actionsOf(run.items)[0]).toMatchObject({ target: 'for 12s', playErrors: 1 })
})

test('calls that show elsewhere leave no step, in the turn and in its subagents', () => {
  const ticked = [call('task_list'), result(), read()]
  // The result goes too because the row right before it is a hidden call, which leaves only the
  // read at index 2.
  expect(filterChecklistToolEntries(ticked)).toEqual(ticked.slice(2))
  expect(filterChecklistToolEntries([call('mcp__orvane__task_list'), read()])).toHaveLength(1)

  const plain = [read(), result()]
  const children = new Map([['use', plain]])
  // With nothing to leave out, the very same list and map must come back, so toBe is used here in
  // place of toEqual.
  expect(filterChecklistToolEntries(plain)).toBe(plain)
  expect(filterChecklistFromChildren(children)).toBe(children)
  expect(filterChecklistFromChildren(new Map([['use', ticked]])).get('use')).toHaveLength(1)
})

test('the rows of a subagent stand under its call, and the same list is parted once', () => {
  const agent = call('Agent', {}, { toolUseId: 'a' })
  const inner = [read(), result()].map((one) => ({ ...one, parentToolUseId: 'a' }))
  // The subagent's rows lie between its call and its result. Once they are parted, the result
  // directly follows the call, which is where addCall looks for it.
  const rows = [agent, ...inner, result()]
  const { topLevel, childrenByParent } = partitionByParent(rows)
  expect(topLevel).toHaveLength(2)
  // The partition is cached by the identity of the list, so this holds only because the same array
  // is passed again.
  expect(partitionByParent(rows).topLevel).toBe(topLevel)
  const [run] = buildTranscriptSteps(topLevel, childrenByParent)
  expect(run?.kind === 'run' && actionsOf(run.items)[0]?.subEntries).toEqual(inner)
})
