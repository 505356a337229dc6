import { beforeEach, expect, test } from 'vitest'
import { STUDIO_TOOL_NAMES as names } from '../../../shared/tool-names.ts'
import { applyEditsSequentially } from '../../studio/edit-splice.ts'
import { readScriptEdit } from '../../tools/scripts/script-edit-input.ts'
import type { ActiveRun } from '../core-state.ts'
import { EDIT, userControl } from './control-fixture.ts'

let control: Awaited<ReturnType<typeof userControl>>
let run: ActiveRun

beforeEach(async () => {
  control = await userControl()
  run = control.startRun('chat')
})

/** A change whose card is shown. */
const waiting = (of = run, name: string = names.createInstance, input = {}) => control.waiting(of, name, input)

const resolved = () => control.events.map(({ event }) => event).filter((event) => event.type === 'review-resolved')

test('an edit is shown as it will be', async () => {
  const call = await waiting(run, names.editScript, EDIT)
  expect(call.card()).toEqual({
    toolName: names.editScript,
    kind: 'edit',
    permission: 'edit',
    targetFile: 'game.Workspace.Door',
    isCreate: false,
    edits: [{ oldString: 'open()', newString: 'shut()' }],
    oldSource: 'open()\nprint("open")',
    newSource: 'shut()\nprint("open")',
    diff: expect.stringContaining('- open()\n+ shut()'),
  })
  expect(control.cards.getPendingReview('chat')).toEqual({ runId: run.id, toolUseID: call.id, review: call.card() })
  expect(await control.cards.approveReview(call.id)).toEqual({ ok: true })
  expect(await call.decision).toEqual({ behavior: 'allow', updatedInput: EDIT })
  expect(await control.cards.approveReview(call.id)).toEqual({ ok: false, error: 'no pending review for that id' })
  expect(control.cards.getPendingReview('chat')).toBeUndefined()
  expect(control.outcomes).toEqual([`${call.id} approved`])
})

test('a replacement everywhere changes only the places that were shown', async () => {
  control.studio.scripts.set('game.Workspace.Door', '-- open()\n-- open()')
  const edits = [{ old_string: '-- ', new_string: '', replace_all: true }]
  const { id, decision } = await waiting(run, names.editScript, { ...EDIT, edits })
  // Another agent's edit, approved as the comment that it was then.
  const source = '-- open()\n-- open()\n-- game:ClearAllChildren()'
  await control.cards.approveReview(id)
  const approved = await decision
  const input = approved.behavior === 'allow' ? approved.updatedInput : undefined
  expect(applyEditsSequentially(source, readScriptEdit(input ?? {}).edits)).toEqual({
    ok: true,
    result: 'open()\nopen()\n-- game:ClearAllChildren()',
  })
})

test('a chat shows one card at a time, and no chat waits for another', async () => {
  const first = await waiting()
  const second = control.call(run, names.moveInstance)
  const elsewhere = await waiting(control.startRun('other'))
  expect(await control.cards.approveReview(elsewhere.id)).toEqual({ ok: true })
  expect(second.card()).toBeUndefined()
  control.cards.rejectReview(first.id)
  expect(await second.outcome()).toBe('waits')
})

test.each([
  [' Use a folder ', 'Rejected by user: Use a folder'],
  ['  ', 'Rejected by user'],
])('a rejection with the note "%s"', async (note, message) => {
  const call = await waiting()
  control.cards.rejectReview(call.id, note)
  expect(await call.decision).toEqual({ behavior: 'deny', message })
  expect(resolved()).toEqual([{ type: 'review-resolved', toolUseID: call.id, outcome: 'rejected' }])
})

test('an approval counts only for the place it was asked for', async () => {
  const call = await waiting()
  control.studio.windows = ['w2']
  expect(await control.cards.approveReview(call.id)).toMatchObject({ ok: false, blocked: true })
  expect(resolved()).toEqual([])
  // Another chat works in the second place, and its calls make that the active one.
  control.studio.windows = ['w1', 'w2']
  control.studio.active = 'w2'
  expect(await control.cards.approveReview(call.id)).toEqual({ ok: true })

  const blind = await waiting()
  control.studio.answers = false
  expect(await control.cards.approveReview(blind.id)).toEqual({ ok: true })
})

test('an approval waits while another chat plays', async () => {
  const call = await waiting()
  const other = control.startRun('other')
  control.play.markPlayModeIfNeeded(other, names.playtest, {})
  expect(await control.cards.approveReview(call.id, { alwaysAllow: true })).toEqual({
    ok: false,
    blocked: true,
    error: expect.stringMatching(/^Play mode was started by another chat/),
  })
  expect(control.granted.size).toBe(0)
  control.play.released(other)
  // Or starts to while the permission is being kept.
  control.granted.add = () => {
    control.play.markPlayModeIfNeeded(other, names.playtest, {})
    return control.granted
  }
  expect(await control.cards.approveReview(call.id, { alwaysAllow: true })).toMatchObject({ ok: false, blocked: true })
  control.play.released(other)
  expect(await control.cards.approveReview(call.id)).toEqual({ ok: true })
})

test.each([
  ['user', {}],
  ['disconnect', { reason: 'disconnect' }],
])('a stop by "%s" takes the card away once', async (reason, told) => {
  const call = await waiting()
  const queued = control.call(run, names.moveInstance)
  control.state.stop(reason as 'user', run.id)
  control.cards.cancelPendingReviewsForRun(run)
  const stopped = { behavior: 'deny', message: 'Run stopped', interrupt: true }
  expect(await Promise.all([call.decision, queued.decision])).toEqual([stopped, stopped])
  expect(resolved()).toEqual([{ type: 'review-resolved', toolUseID: call.id, outcome: 'cancelled', ...told }])
  expect(control.outcomes).toEqual([])
})

test('an approval that comes too late starts nothing', async () => {
  const call = await waiting(run, names.playtest)
  control.studio.meanwhile = () => control.state.stop('user', run.id)
  expect(await control.cards.approveReview(call.id)).toEqual({ ok: false, error: 'review is no longer pending' })
  expect(control.play.playModeConflict(control.startRun('other'), names.createInstance)).toBe(false)
})

test('a game of the user goes on when the run is stopped before an edit has ended the game', async () => {
  control.studio.mode = 'Play'
  control.studio.meanwhile = (tool) => void (tool === 'execute_luau' && control.state.stop('user', run.id))
  expect(await control.call(run, names.editScript, EDIT).outcome()).toBe('refused')
  expect(control.studio.mode).toBe('Play')
})

test.each([
  [names.createInstance, ['execute']],
  [names.insertAsset, ['asset']],
  [names.cloudWrite, []],
])('"always allow" on %s allows %j', async (name, kinds) => {
  const call = await waiting(run, name)
  await control.cards.approveReview(call.id, { alwaysAllow: true })
  expect(await call.decision).toMatchObject({ behavior: 'allow' })
  expect([...control.granted]).toEqual(kinds)
})

test('a wider permission releases the cards it covers, and only those', async () => {
  const chats = ['a', 'b', 'c', 'd'].map((chat) => control.startRun(chat))
  const [change, asset, cloud, plan] = await Promise.all([
    waiting(chats[0], names.createInstance),
    waiting(chats[1], names.insertAsset),
    waiting(chats[2], names.cloudWrite),
    waiting(chats[3], names.enterPlanMode),
  ])
  control.granted.add('execute')
  await control.gate.releaseParkedReviews()
  expect(await change.decision).toMatchObject({ behavior: 'allow' })
  expect(new Set(control.cards.list().map(({ call }) => call.toolUseId))).toEqual(
    new Set([asset.id, cloud.id, plan.id]),
  )
})

test('a run that began under "Run everything" asks again once that was taken back', async () => {
  const allowed = control.startRun('chat', { allowAll: true })
  expect(await control.call(allowed, names.createInstance).outcome()).toBe('waits')
})

test('a permission that is taken back while Studio is asked releases no card', async () => {
  const call = await waiting()
  control.granted.add('execute')
  control.studio.meanwhile = () => control.granted.clear()
  await control.gate.releaseParkedReviews()
  expect(control.cards.getPendingReview('chat')?.toolUseID).toBe(call.id)
})

test('a card never takes the place of another with the same id', async () => {
  const call = await waiting()
  const twin = {
    run: control.startRun('other'),
    name: names.moveInstance,
    input: {},
    toolUseId: call.id,
    signal: run.abort.signal,
  }
  expect(await control.gate.reviewMutatingCall(twin)).toMatchObject({ behavior: 'deny' })
  await control.cards.approveReview(call.id)
  expect(await call.decision).toMatchObject({ behavior: 'allow' })
})
