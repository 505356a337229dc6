import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { STUDIO_TOOL_NAMES as names } from '../../../shared/tool-names.ts'
import type { ActiveRun } from '../core-state.ts'
import { userControl } from './control-fixture.ts'

const proposal = { plan_summary: 'Shop', plan_description: 'A shop', plan_body: '# Shop', plan_steps: ['one', 'two'] }
const document = { planSummary: 'Shop', planDescription: 'A shop', planBody: '# Shop', planSteps: ['one', 'two'] }

let control: Awaited<ReturnType<typeof userControl>>
let run: ActiveRun

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  control = await userControl()
  run = control.startRun('chat')
})
afterEach(() => void vi.useRealTimers())

/** What the window was told since the last question. */
function told() {
  const types = control.events.map(({ event }) => (event.type === 'plan-mode' ? `plan-mode ${event.on}` : event.type))
  control.events.length = 0
  return types
}

async function propose(): Promise<{ id: string; planId: string; decision: Promise<unknown> }> {
  const call = await control.waiting(run, names.proposePlan, proposal)
  const card = call.card()
  return { ...call, planId: card?.kind === 'plan' ? card.planId : '' }
}

test('plan mode starts by itself after its countdown', async () => {
  const { decision, card } = await control.waiting(run, names.enterPlanMode, { reason: 'x'.repeat(200) })
  expect(card()).toMatchObject({
    kind: 'plan-mode',
    reason: 'x'.repeat(160),
    delayMs: 5000,
    autoAcceptAt: Date.now() + 5000,
  })
  await vi.advanceTimersByTimeAsync(4999)
  expect(control.planMode.isOn(run.planKey)).toBe(false)
  await vi.advanceTimersByTimeAsync(1)
  expect(await decision).toEqual({ behavior: 'allow', updatedInput: { reason: 'x'.repeat(160) } })
  expect(told()).toEqual(['review-requested', 'review-resolved', 'plan-mode true'])
  expect(control.attached).toEqual([run.id])

  expect(await control.call(run, names.enterPlanMode).outcome()).toBe('runs')
  expect(told()).toEqual([])
})

test('the user can decline to plan', async () => {
  const { id, decision } = await control.waiting(run, names.enterPlanMode)
  control.cards.rejectReview(id)
  expect(await decision).toMatchObject({ behavior: 'deny', message: expect.stringMatching(/proceed without planning/) })
  await vi.advanceTimersByTimeAsync(10_000)
  expect(control.planMode.isOn(run.planKey)).toBe(false)
  expect(control.attached).toEqual([])
})

test('the switch of the user refuses the change that waits, not the question', async () => {
  const change = await control.waiting(run, names.createInstance)
  const queued = control.call(run, names.moveInstance)
  const attach = vi.fn(async () => {})
  control.planMode.setLive(run, attach)
  expect(control.planMode.setPlanMode('chat', true)).toBe(true)
  const refusal = { behavior: 'deny', message: expect.stringMatching(/^Plan mode: place changes are blocked/) }
  expect(await Promise.all([change.decision, queued.decision])).toEqual([refusal, refusal])
  expect(told()).toEqual(['review-requested', 'review-resolved'])
  expect(attach).toHaveBeenCalledOnce()
  expect(control.planMode.offersTools(run.planKey)).toBe(true)
})

test('nothing of a turn runs past its proposal', async () => {
  control.planMode.setPlanMode('chat', true)
  await propose()
  expect(control.planMode.isProposing(run)).toBe(true)
  expect(await control.call(run, names.setTaskList).decision).toMatchObject({
    message: expect.stringMatching(/^Turn ended/),
  })
  expect(await control.call(control.startRun('other'), names.setTaskList).outcome()).toBe('runs')
})

test('a plan that the user builds frees the chat to change the place', async () => {
  control.planMode.setPlanMode('chat', true)
  const { id, planId, decision } = await propose()
  expect(await control.cards.approveReview(id)).toEqual({ ok: false, error: 'planApproved or planFeedback required' })
  expect(await control.cards.approveReview(id, { planApproved: true })).toEqual({ ok: true })
  expect(await decision).toEqual({ behavior: 'allow', updatedInput: { ...proposal, approved: true } })
  expect(told()).toEqual(['plan-updated', 'review-requested', 'review-resolved', 'plan-mode false', 'plan-approved'])
  expect(control.planMode.getActivePlanStepCount(run.planKey)).toBe(2)
  expect(control.planMode.plansOf(run).getPlanById(planId)).toEqual({ ...document, status: 'approved' })
  expect(await control.call(run, names.createInstance).outcome()).toBe('waits')
})

test('feedback sends the plan back until its revision is built', async () => {
  control.planMode.setPlanMode('chat', true)
  const { id, planId, decision } = await propose()
  await control.cards.approveReview(id, { planFeedback: ' Cheaper ', planApproved: true })
  expect(await decision).toEqual({ behavior: 'allow', updatedInput: { ...proposal, feedback: 'Cheaper' } })
  told()

  expect(await control.call(run, names.proposePlan).decision).toMatchObject({
    message: expect.stringMatching(/^A plan draft is already pending/),
  })
  expect(await control.call(run, names.createInstance).decision).toMatchObject({
    message: expect.stringMatching(/^Plan awaiting Build approval/),
  })
  const plans = control.planMode.plansOf(run)
  expect(plans.onUpdatePlan([{ op: 'remove_step', index: 9 }])).toMatchObject({ ok: false })
  expect(plans.onUpdatePlan([{ op: 'remove_step', index: 2 }])).toEqual({ ok: true })
  const revised = { planId, ...document, planSteps: ['one'] }
  expect(control.events.map(({ event }) => event)).toEqual([
    { type: 'plan-updated', ...revised },
    { type: 'plan-needs-build', ...revised },
  ])
  told()

  control.studio.windows = ['w2']
  control.state.snapshot = { placeId: 'w1' } as typeof control.state.snapshot
  expect(await control.planMode.approvePlanDraft('chat')).toMatchObject({ ok: false, blocked: true })
  control.studio.windows = ['w1']
  expect(await control.planMode.approvePlanDraft('chat')).toEqual({ ok: true })
  expect(control.events).toEqual([
    { runId: expect.stringMatching(/^plan-draft-\d+$/), event: { type: 'plan-mode', on: false } },
    { runId: expect.stringMatching(/^plan-draft-\d+$/), event: { type: 'plan-approved', ...revised } },
  ])
  expect(await control.planMode.approvePlanDraft('chat')).toEqual({
    ok: false,
    error: 'no pending plan draft to approve',
  })
  expect(plans.onUpdatePlan([])).toEqual({ ok: false, error: 'No pending plan draft to update' })
  expect((await propose()).planId).not.toBe(planId)
})

test('a build from the rail answers the proposal that waits', async () => {
  const { decision } = await propose()
  expect(await control.planMode.approvePlanDraft('chat')).toEqual({ ok: true })
  expect(await decision).toMatchObject({ behavior: 'allow', updatedInput: { approved: true } })
})

test.each([
  ['discards the plan', () => control.planMode.discardPlanDraft('chat'), /^The user discarded this plan/, true],
  ['leaves plan mode', () => control.planMode.setPlanMode('chat', false), /^The user left plan mode/, false],
])('the user %s', async (_, act, message, staysOn) => {
  control.planMode.setPlanMode('chat', true)
  const { planId, decision } = await propose()
  told()
  act()
  expect(await decision).toMatchObject({ behavior: 'deny', message: expect.stringMatching(message) })
  expect(told()).toEqual(['review-resolved', 'plan-discarded'])
  expect(control.planMode.isOn(run.planKey)).toBe(staysOn)
  expect(control.planMode.plansOf(run).getPlanById(planId)?.status).toBe('discarded')
})

test('a plan that is proposed while plan mode is off switches it on for as long as the plan waits', async () => {
  await propose()
  expect(told()).toEqual(['plan-mode true', 'plan-updated', 'review-requested'])
  control.planMode.discardPlanDraft('chat')
  expect(told()).toEqual(['review-resolved', 'plan-discarded', 'plan-mode false'])
  expect(await control.call(run, names.createInstance).outcome()).toBe('waits')
})

test('plan mode stays on without its plan once the user has switched it on as well', async () => {
  await propose()
  control.planMode.setPlanMode('chat', true)
  control.planMode.discardPlanDraft('chat')
  expect(control.planMode.isOn(run.planKey)).toBe(true)
})

test('a draft that nothing waits for is discarded aloud', async () => {
  const { id, planId } = await propose()
  control.cards.rejectReview(id)
  told()
  control.planMode.discardPlanDraft('chat')
  control.planMode.discardPlanDraft('chat')
  expect(control.events).toEqual([
    { runId: expect.stringMatching(/^plan-discard-\d+$/), event: { type: 'plan-discarded', planId } },
  ])
})
