import { beforeEach, expect, test } from 'vitest'
import { STUDIO_TOOL_NAMES as names } from '../../../shared/tool-names.ts'
import { proposeScriptEdit, type ScriptEditProposal } from '../../studio/script-edits.ts'
import { VerificationTracker } from '../checks/verification.ts'
import { BARE_CONTEXT, userControl } from '../control/control-fixture.ts'
import type { ActiveRun } from '../core-state.ts'
import { createRunContext, type RunContext } from './run-context.ts'

const DOOR = 'game.Workspace.Door'
let control: Awaited<ReturnType<typeof userControl>>
let run: ActiveRun
let tools: RunContext
let proposal: ScriptEditProposal
let verification: VerificationTracker
const reader = { finalTextFresh: false }

beforeEach(async () => {
  control = await userControl()
  run = control.startRun('chat')
  reader.finalTextFresh = false
  verification = new VerificationTracker({ canSee: true })
  tools = createRunContext({ ...BARE_CONTEXT, ...control, run, reader, verification, manifests: { outdate() {} } })
  const { studio } = control.state
  if (!studio) throw new Error('no Studio')
  const edits = [{ oldString: 'open()', newString: 'shut()' }]
  const planned = await proposeScriptEdit(studio, { targetFile: DOOR, edits })
  if (!planned.ok) throw new Error(planned.error)
  proposal = { ...planned.proposal, placeId: 'w1' }
})

test.each([
  ['the run was stopped', 'Run stopped', () => run.abort.abort('user')],
  [
    'another chat plays',
    /^Play mode is already active/,
    () => control.play.markPlayModeIfNeeded(control.startRun('b'), names.playtest, {}),
  ],
  [
    'another place was opened',
    /^The active Roblox Studio place changed/,
    () => {
      control.studio.windows = ['w2']
    },
  ],
])('an edit that was allowed is not written after %s', async (_, error, happen) => {
  // The first question whether it may be written is still answered with yes.
  control.studio.meanwhile = (tool) => tool === 'script_read' && happen()
  const written = await tools.context.edits.applyProposal(proposal)
  expect(written).toEqual({ ok: false, error: expect.stringMatching(error) })
  expect(control.studio.scripts.get(DOOR)).toContain('open()')
})

test('an applied edit can be taken back, and its lines are told once', async () => {
  const written = await tools.context.edits.applyProposal(proposal)
  if (!written.ok) throw new Error(written.error)
  expect(control.studio.scripts.get(DOOR)).toContain('shut()')
  tools.context.edits.onApplied(written.applied, { added: 1, removed: 2 })
  const result = `Applied 1 edit to ${DOOR} (+1/-2, ~5 diff lines).`
  expect(tools.takeEditStat('Applied 1 edit to game.Workspace.Other (+1/-1, ~4 diff lines).')).toBeUndefined()
  expect(tools.takeEditStat(result)).toEqual({ targetFile: DOOR, added: 1, removed: 2, editCount: 1 })
  expect(tools.takeEditStat(result)).toBeUndefined()
  expect(await control.history.rollbackToRuns([run.id])).toEqual({ ok: true, rolledBack: 1 })

  tools.context.edits.onApplied(
    { kind: 'create', targetFile: DOOR, source: '', className: 'Script' },
    { added: 1, removed: 0 },
  )
  expect(control.history.isEmpty()).toBe(false)
})

test('a button that the user takes back need not be pressed any more', async () => {
  const binding = 'buy.Activated:Connect(function() end)'
  const edited = (old_string: string, new_string: string) =>
    verification.onToolDone('edit_script', { target_file: DOOR, edits: [{ old_string, new_string }] })
  const owedAfterNextChange = () => {
    edited('a', 'b')
    verification.onToolDone('playtest', {}, { structuredContent: { verification: { status: 'passed' } } })
    return verification.reasonToVerify()
  }
  const written = await tools.context.edits.applyProposal({
    ...proposal,
    edits: [{ oldString: 'open()', newString: binding }],
    newSource: proposal.oldSource.replace('open()', binding),
  })
  if (!written.ok) throw new Error(written.error)
  tools.context.edits.onApplied(written.applied, { added: 1, removed: 1 })
  edited('open()', binding)
  expect(owedAfterNextChange()).toMatch(/never pressed it/)
  expect(await control.history.rollbackToRuns([run.id])).toEqual({ ok: true, rolledBack: 1 })
  expect(owedAfterNextChange()).toBeUndefined()
})

test('next steps wait for the checklist and the last words', () => {
  const { chat } = tools.context
  const item = (content: string) => ({ content, activeForm: content, status: 'pending' as const })
  chat?.onSetTaskList([item('Door')])
  expect(chat?.nextStepsBlocker()).toMatch(/^1 checklist item is still open\./)
  chat?.onSetTaskList([item('Door'), item('Shop')])
  expect(chat?.nextStepsBlocker()).toMatch(/^2 checklist items are still open\./)
  chat?.onSetTaskList([])
  expect(chat?.nextStepsBlocker()).toMatch(/^Write your final message to the user first/)
  reader.finalTextFresh = true
  expect(chat?.nextStepsBlocker()).toBeUndefined()
})
