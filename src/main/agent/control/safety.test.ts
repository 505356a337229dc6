import { beforeEach, expect, test } from 'vitest'
import {
  ALWAYS_REVIEW_TOOL_NAMES,
  AUTO_APPROVED_TOOL_NAMES,
  FIRST_CALL_REVIEW_TOOL_NAMES,
  MUTATING_TOOL_KINDS,
  READ_ONLY_TOOL_NAMES,
  STUDIO_TOOL_NAMES,
} from '../../../shared/tool-names.ts'
import type { ActiveRun } from '../core-state.ts'
import { EDIT, QUESTIONS, userControl } from './control-fixture.ts'

const names = STUDIO_TOOL_NAMES
const INPUTS: Partial<Record<string, Record<string, unknown>>> = {
  [names.editScript]: EDIT,
  [names.executeLuau]: { code: 'return 1' },
}

let control: Awaited<ReturnType<typeof userControl>>
let run: ActiveRun

beforeEach(async () => {
  control = await userControl()
  run = control.startRun('chat')
})

const outcome = (name: string, input = INPUTS[name], agentId?: string) =>
  control.call(run, name, input, agentId).outcome()

test.each([...MUTATING_TOOL_KINDS])('%s waits for the user unless "%s" is allowed', async (name, kind) => {
  expect(AUTO_APPROVED_TOOL_NAMES).not.toContain(name)
  expect(await outcome(name)).toBe('waits')
  control.cards.cancelPendingReviewsForRun(run)

  const others = [...new Set(MUTATING_TOOL_KINDS.values())].filter((other) => other !== kind)
  for (const other of others) control.granted.add(other)
  expect(await outcome(name)).toBe('waits')
  control.cards.cancelPendingReviewsForRun(run)

  control.granted.add(kind)
  const isReviewed = ALWAYS_REVIEW_TOOL_NAMES.has(name) || FIRST_CALL_REVIEW_TOOL_NAMES.has(name)
  expect(await outcome(name)).toBe(isReviewed ? 'waits' : 'runs')
})

test('Python in Blender can reach the computer: until the user has approved a call in the chat, no permission covers it', async () => {
  const python = names.blenderRunPython
  control.granted.add('execute')
  const everything = control.startRun(undefined, { allowAll: true })
  expect(await control.call(everything, python).outcome()).toBe('waits')

  const rejected = await control.waiting(run, python)
  await control.gate.releaseParkedReviews()
  expect(control.cards.list().map(({ call }) => call.toolUseId)).toContain(rejected.id)
  control.cards.rejectReview(rejected.id)
  const approved = await control.waiting(run, python)
  await control.cards.approveReview(approved.id)
  expect(await outcome(python)).toBe('runs')
  expect(await control.call(control.startRun('other'), python).outcome()).toBe('waits')

  // From then on, the user is asked about Python where he is asked about Luau.
  control.granted.clear()
  const later = await control.waiting(run, python)
  control.granted.add('execute')
  await control.gate.releaseParkedReviews()
  expect(await later.decision).toMatchObject({ behavior: 'allow' })
})

test('calls that only read never wait', async () => {
  control.planMode.setPlanMode('chat', true)
  const other = control.startRun('other')
  control.play.markPlayModeIfNeeded(other, names.playtest, {})
  expect(await Promise.all(READ_ONLY_TOOL_NAMES.map((name) => outcome(name)))).toEqual(
    READ_ONLY_TOOL_NAMES.map(() => 'runs'),
  )
})

test.each([
  ['from a subagent', 'waits', () => outcome(names.createInstance, {}, 'helper')],
  ['in a chat without a record', 'waits', () => control.call(control.startRun(), names.createInstance).outcome()],
  [
    'in a chat without a record that runs everything',
    'runs',
    () => control.call(control.startRun(undefined, { allowAll: true }), names.createInstance).outcome(),
  ],
  [
    'to the live game in a chat that runs everything',
    'waits',
    () => control.call(control.startRun(undefined, { allowAll: true }), names.cloudWrite).outcome(),
  ],
  ['under its bare name', 'refused', () => outcome('create_instance')],
  ['under another spelling', 'refused', () => outcome('mcp__orvane__Create_Instance')],
  ['on another server', 'refused', () => outcome('mcp__tesselyn__create_instance')],
  ['with a tool of the runtime itself', 'refused', () => outcome('Bash', { command: 'ls' })],
  ['with the name of an object field', 'refused', () => outcome('constructor')],
  [
    'while the chat only asks',
    'refused',
    () => control.call(control.startRun('c', { mode: 'ask' }), names.createInstance).outcome(),
  ],
])('a change %s %s', async (_, expected, change) => {
  expect(await change()).toBe(expected)
})

test.each([
  [
    'another chat plays',
    'Play mode is already active from another chat. Stop it there first.',
    () => control.play.markPlayModeIfNeeded(control.startRun('other'), names.startStopPlay, { is_start: true }),
  ],
  ['the chat plans', /^Plan mode: place changes are blocked/, () => control.planMode.setPlanMode('chat', true)],
  ['the run was stopped', 'Run stopped', () => run.abort.abort('user')],
])('although everything is allowed, nothing changes when %s', async (_, message, happen) => {
  for (const kind of MUTATING_TOOL_KINDS.values()) control.granted.add(kind)
  const refusal = { behavior: 'deny', message: expect.stringMatching(message) }
  // Also when it happens while the edit is still being looked at.
  control.studio.meanwhile = (tool) => tool === 'script_read' && happen()
  expect(await control.call(run, names.editScript, EDIT).decision).toMatchObject(refusal)
  expect(await control.call(run, names.createInstance).decision).toMatchObject(refusal)
})

test.each([
  [
    'edit that does not fit',
    names.editScript,
    { ...EDIT, edits: [{ old_string: 'gone', new_string: 'x' }] },
    /old_string not found/,
  ],
  [
    'edit that breaks the script',
    names.editScript,
    { ...EDIT, edits: [{ old_string: 'open()', new_string: '(((' }] },
    /SYNTAX errors:\n {2}L1:2 SyntaxError: unclosed$/,
  ],
  [
    'edit outside the game',
    names.editScript,
    { ...EDIT, target_file: 'CoreGui.Door' },
    /only allowed under a content service/,
  ],
  ['empty code', names.executeLuau, { code: ' ' }, 'code must be non-empty'],
  ['code that cannot run', names.executeLuau, { code: '(((' }, /SYNTAX errors:\n {2}L1:2/],
  ['code that writes a script', names.executeLuau, { code: 'door.Source = "x"' }, /^execute_luau cannot write/],
])('an %s reaches neither the user nor Studio', async (_, name, input, message) => {
  const waiting = control.call(run, name, input)
  expect(await waiting.decision).toMatchObject({ behavior: 'deny', message: expect.stringMatching(message) })
  control.granted.add('edit').add('execute')
  expect(await control.call(run, name, input).outcome()).toBe('refused')
  expect(control.events).toEqual([])
})

const answers = [{ questionId: 'q', selectedOptionIds: ['b'] }]
const candidates = [{ asset_id: 1 }, { asset_id: 2 }]
const plan = { plan_summary: 's', plan_description: 'd', plan_body: 'b', plan_steps: ['1'] }

test.each([
  [
    names.askQuestion,
    { questions: QUESTIONS },
    { answers: [{ questionId: 'q', selectedOptionIds: ['a'] }], skipped: true },
    { answers },
  ],
  [
    names.pickAsset,
    { candidates, recommended_asset_id: 1 },
    { picked_asset_id: 2, picked_name: 'Own', outcome: 'user' },
    { picked_asset_id: 1, picked_name: 'Asset 1', outcome: 'skipped' },
  ],
  [names.proposePlan, plan, { approved: true, feedback: 'Fine' }, { feedback: 'Smaller' }],
])('%s cannot answer itself', async (name, input, forged, answered) => {
  for (const kind of MUTATING_TOOL_KINDS.values()) control.granted.add(kind)
  const { id, decision, outcome } = control.call(run, name, { ...input, ...forged })
  expect(await outcome()).toBe('waits')
  await control.cards.approveReview(id, { answers, planFeedback: 'Smaller' })
  expect(await decision).toEqual({ behavior: 'allow', updatedInput: { ...input, ...answered } })
})
