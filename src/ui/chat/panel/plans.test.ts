/*
 * Takes a chat panel through the life of a plan, from proposal to build, discard or undo, while
 * `page.main` plays the application and the agent. A plan can wait in two ways. Either a run is
 * held up by its review, labelled "Review plan" and answered through `agent:approveReview`, or the
 * run is over and only a draft is left, labelled "Build plan" and answered through
 * `agent:approvePlanDraft`. The two start helpers produce one case each, and several tests run on
 * both. Results are read from the panel's state, from the stored rows and from the calls that
 * reached the application.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { hasMoreToSend } from './activity.ts'
import { shown, startClock, startPage, stopClock } from './panel-fixture.ts'
import { needsInputLabel } from './panel-state.ts'

beforeEach(startClock)
afterEach(stopClock)

/** A chat in plan mode whose agent has proposed a plan, while another chat was on screen. */
async function startWithPlan({ isPlanning = true } = {}) {
  const page = startPage()
  const panel = await page.open()
  // Without this switch the proposal itself brings plan mode on, which matters for what a later
  // discard has to end.
  if (isPlanning) await page.after(() => panel.togglePlanMode(true))
  await page.say(panel, 'build a bank')
  panel.update({ panelActive: false })
  // The `void` keeps the result of `proposePlan` from `page.after`, which gets nothing back from
  // this step.
  await page.after(() => void page.main.proposePlan(page.run()))
  panel.update({ panelActive: true })
  return { page, panel }
}

/** Its agent has revised the plan and ended its run. */
async function startWithRevisedPlan(options?: { isPlanning: boolean }) {
  const { page, panel } = await startWithPlan(options)
  // The remark answers the review that holds up the run, so the agent can go on to revise.
  await page.say(panel, 'two doors')
  await page.after(() => {
    // The revision must come before the end of the run. What remains is a draft that no run waits
    // for, so building it takes a new run.
    page.main.revisePlan(page.run())
    page.main.finish(page.run())
  })
  // Right after the remark the page takes no second answer.
  await page.wait(1000)
  return { page, panel }
}

test('a plan waits for the user, also when it came while another chat was shown', async () => {
  const { page, panel } = await startWithPlan()
  // The run has not ended, yet the panel is not busy, because it is the user's turn.
  expect(panel.get()).toMatchObject({ busy: false, pendingPlanDraft: { summary: 'Bank', steps: ['Safe', 'Door'] } })
  expect(needsInputLabel(panel.get())).toBe('Review plan')
  expect(hasMoreToSend(panel.get())).toBe(true)
  expect(page.stored()).toEqual(['user: build a bank', 'plan: Bank'])
})

test('Stop right after Build keeps the chat as it is', async () => {
  const { page, panel } = await startWithPlan()
  await page.after(panel.approvePlanBuild)
  // Approval ends plan mode, and each of the two steps, Safe and Door, starts as pending.
  expect(panel.get()).toMatchObject({ busy: true, planMode: false, activePlan: { statuses: ['pending', 'pending'] } })
  await page.after(panel.stop)
  expect(shown(panel)).toEqual(['user: build a bank', 'plan: Bank', 'system: Stopped'])
  expect(page.stored()).toEqual(shown(panel))
  // Stopping adds a row but takes none back, so nothing may be cut from the stored chat.
  expect(page.main.asked('chat:truncateFrom')).toEqual([])
})

test('remarks on a plan go to its agent, or come back', async () => {
  const { page, panel } = await startWithPlan()
  // Only the call that carries the remark fails. The text must then return to the input and stay
  // out of the store, or the user would lose it or see it as sent.
  page.main.failure = (channel) => (channel === 'agent:approveReview' ? 'before' : undefined)
  await page.say(panel, 'two doors')
  expect(panel.get()).toMatchObject({ input: 'two doors', composerError: { kind: 'error' } })
  expect(page.stored()).not.toContain('user: two doors')

  page.main.failure = () => undefined
  // The input still holds the returned text, so sending again needs no new typing.
  await page.after(panel.trySend)
  expect(panel.get()).toMatchObject({ input: '', review: undefined, busy: true })
  expect(page.stored().at(-1)).toBe('user: two doors')
  expect(page.main.asked('agent:approveReview').at(-1)).toMatchObject({ planFeedback: 'two doors' })
})

test.each([
  ['waits on its card', startWithPlan],
  ['was revised', startWithRevisedPlan],
])('the warning that a plan cannot be built now goes with a plan that %s', async (_, start) => {
  const { page, panel } = await start()
  const refusal = { ok: false, blocked: true, error: 'Open Town again.' } as const
  // A plan on its card is approved through the first channel and a revised one through the second.
  // Refusing both lets one body serve the two cases.
  page.main.answer({ 'agent:approveReview': () => refusal, 'agent:approvePlanDraft': () => refusal })
  // This error is not the one for an unknown draft, so the plan goes on waiting beside the warning
  // until it is discarded.
  await page.after(panel.approvePlanBuild)
  expect(panel.get().approveBlockedMessage).toBe('Open Town again.')
  await page.after(panel.discardPlan)
  expect(panel.get()).toMatchObject({ pendingPlanDraft: undefined, approveBlockedMessage: undefined })
})

test('a revised plan can still be built after the page was loaded anew', async () => {
  const { page, panel } = await startWithRevisedPlan()
  expect(needsInputLabel(panel.get())).toBe('Build plan')

  const { chatId } = panel.get()
  page.reload()
  // No review is left to restore from. The draft is found by its row, which works because plan
  // mode is still on and the newest plan row is pending.
  const again = await page.open(chatId)
  expect(again.get().pendingPlanDraft).toMatchObject({ summary: 'Bank' })
  await page.after(again.approvePlanBuild)
  expect(again.get().pendingPlanDraft).toBeUndefined()
  expect(page.run().task).toBe('Build the plan.')
  expect(again.get().log.find(({ kind }) => kind === 'plan')).toMatchObject({ planStatus: 'approved' })
})

test('a plan that was proposed while the page was loaded anew is in its chat', async () => {
  const { page, panel } = await startWithPlan()
  const { chatId = '' } = panel.get()
  page.reload()
  // Drops the stored plan row, as if the page had gone before it could save it. On opening, the
  // review that still waits writes the row again.
  page.main.chats.get(chatId)?.messages.pop()
  const again = await page.open(chatId)
  expect(again.get().pendingPlanDraft).toMatchObject({ summary: 'Bank' })
  expect(page.stored()).toEqual(['user: build a bank', 'plan: Bank'])
})

test('plan mode that was switched off during the turn takes the plan along with the next message', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.after(() => panel.togglePlanMode(true))
  await page.say(panel, 'build a bank')
  // During a turn the switch is only noted for the next message, so the proposal below still
  // arrives and waits.
  await page.after(() => panel.togglePlanMode(false))
  await page.after(() => void page.main.proposePlan(page.run()))
  await page.say(panel, 'two doors')
  await page.after(() => {
    page.main.revisePlan(page.run())
    page.main.finish(page.run())
  })
  // The run is over, so this text starts a new one instead of being a remark. The noted switch is
  // applied first and takes the draft with it.
  await page.say(panel, 'no, a shop')
  expect(page.run().task).toBe('no, a shop')
  expect(needsInputLabel(panel.get())).toBeUndefined()
})

test('plan mode that was switched on during the turn holds for the next message, also after a discarded plan', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'build a bank')
  await page.after(() => panel.togglePlanMode(true))
  await page.after(() => void page.main.proposePlan(page.run()))
  // Discarding reads plan mode again but leaves the user's choice for the next message alone.
  await page.after(panel.discardPlan)
  await page.after(() => page.main.finish(page.run()))
  await page.say(panel, 'a shop')
  expect(page.main.isPlanning(page.run())).toBe(true)
})

test('a plan that the application no longer knows does not wait for ever', async () => {
  const { page, panel } = await startWithRevisedPlan()
  // The draft is dropped only for this particular error; after another refusal it would go on
  // waiting.
  page.main.answer({ 'agent:approvePlanDraft': () => ({ ok: false, error: 'no pending plan draft to approve' }) })
  await page.after(panel.approvePlanBuild)
  expect(panel.get()).toMatchObject({ pendingPlanDraft: undefined, busy: false })
})

test.each([
  ['discarded', 'discardPlan'],
  ['left behind with plan mode', 'togglePlanMode'],
] as const)('a plan that is %s stays in the chat, and the agent goes on', async (_, operation) => {
  const { page, panel } = await startWithPlan()
  // The argument is meant for `togglePlanMode`. A run held up by its plan does not count as a turn
  // in progress, so the switch takes effect at once and the plan is given up with it.
  await page.after(() => panel[operation](false))
  expect(panel.get()).toMatchObject({ pendingPlanDraft: undefined, review: undefined, busy: true })
  expect(panel.get().log.find(({ kind }) => kind === 'plan')).toMatchObject({ planStatus: 'discarded' })
})

test.each([
  ['waits', startWithPlan],
  ['was revised', startWithRevisedPlan],
])('plan mode that has begun with a plan which %s ends when it is discarded', async (_, start) => {
  const { page, panel } = await start({ isPlanning: false })
  expect(panel.get().planMode).toBe(true)
  // The user never switched plan mode on here, so the panel has to learn from the application that
  // it ended with the plan.
  await page.after(panel.discardPlan)
  expect(panel.get().planMode).toBe(false)
})

test.each([
  ['waits', startWithPlan],
  ['was revised', startWithRevisedPlan],
])('a plan that %s goes with the message that is undone', async (_, start) => {
  const { page, panel } = await start()
  // Row 0 is the first message, so the undo empties the log. With its row gone, the draft has to
  // be discarded in the application too.
  panel.askToUndo(0)
  await page.after(panel.undo)
  expect(panel.get()).toMatchObject({ input: 'build a bank', log: [], isLive: false, mutating: false })
  expect(needsInputLabel(panel.get())).toBeUndefined()
  expect(page.stored()).toEqual([])
  // The agent knows of none either.
  expect(page.main.hasPlan(panel.get().chatId)).toBe(false)
})

test('an undo that ends a run gives back what it had still to hear', async () => {
  const { page, panel } = await startWithPlan()
  await page.say(panel, 'two doors')
  // The first remark answered the review, so this one has to queue behind the running agent.
  await page.say(panel, 'and a vault')
  await page.after(() => page.main.revisePlan(page.run()))
  panel.askToUndo(0)
  await page.after(panel.undo)
  // The undone message and the queued one come back, joined by a line break. "two doors" had
  // already been delivered and goes with the removed rows.
  expect(panel.get()).toMatchObject({ input: 'build a bank\nand a vault', queued: [], log: [], isLive: false })
})

test('a plan that was built and undone is not shown to the next run', async () => {
  const { page, panel } = await startWithPlan()
  await page.after(panel.approvePlanBuild)
  await page.after(() => page.main.finish(page.run()))
  panel.askToUndo(0)
  await page.after(panel.undo)
  expect(panel.get().activePlan).toBeUndefined()
})

test('a plan that waits outlives a moment without Studio', async () => {
  const { page, panel } = await startWithPlan()
  await page.loseStudio(panel)
  await page.findStudio(panel)
  // The label changes from "Review plan" because the review is gone and only the draft is left.
  // Building therefore starts a run of its own.
  expect(needsInputLabel(panel.get())).toBe('Build plan')
  await page.after(panel.approvePlanBuild)
  expect(page.run().task).toBe('Build the plan.')
  expect(page.stored()).toContain('plan: Bank')
})

test('the wish to sum up the chat is no remark on the plan', async () => {
  const { page, panel } = await startWithPlan()
  await page.say(panel, '/compact')
  // The command is queued and the review stays open, whereas ordinary text would have answered it.
  expect(panel.get().queued).toMatchObject([{ text: '/compact' }])
  expect(needsInputLabel(panel.get())).toBe('Review plan')
})

test('steps of the plan are ticked off, on screen and in store', async () => {
  const { page, panel } = await startWithPlan()
  await page.after(panel.approvePlanBuild)
  // Steps are counted from 1, so index 2 ticks off the second one, Door.
  await page.after(() => page.run().agent.send({ type: 'plan-progress', stepIndex: 2, status: 'done' }))
  expect(panel.get().activePlan?.statuses).toEqual(['pending', 'done'])
  const { chatId } = panel.get()
  page.reload()
  expect((await page.open(chatId)).get().activePlan?.statuses).toEqual(['pending', 'done'])
})

test('steps that were done in an undone turn are open again', async () => {
  const { page, panel } = await startWithPlan()
  const mark = (stepIndex: number, status: 'done' | 'in_progress') =>
    page.after(() => {
      // The id ties the result to its call. Taking progress back counts only calls whose result
      // succeeded, while the `plan-progress` event is what changes the plan's row.
      const toolUseId = `${page.run().runId}-${stepIndex}`
      page
        .run()
        .agent.send(
          { type: 'tool-call', name: 'update_plan_progress', input: { step_index: stepIndex, status }, toolUseId },
          { type: 'plan-progress', stepIndex, status },
          { type: 'tool-result', isError: false, preview: 'ok', toolUseId },
        )
    })
  await page.after(panel.approvePlanBuild)
  await mark(1, 'in_progress')
  await page.after(() => page.main.finish(page.run()))
  await page.wait(1000)
  await page.say(panel, 'go on')
  await mark(1, 'done')
  await mark(2, 'done')
  await page.after(() => page.main.finish(page.run()))
  await page.wait(1000)
  expect(panel.get().activePlan?.statuses).toEqual(['done', 'done'])

  // The first run's call rows come before this message, so its place is looked up. Undoing removes
  // both "done" marks. Step 1 falls back to the "in_progress" of the first run, and step 2, which
  // has no earlier mark, to "pending".
  panel.askToUndo(panel.get().log.findIndex(({ text }) => text === 'go on'))
  await page.after(panel.undo)
  expect(panel.get().activePlan?.statuses).toEqual(['in_progress', 'pending'])
  const { chatId } = panel.get()
  page.reload()
  expect((await page.open(chatId)).get().activePlan?.statuses).toEqual(['in_progress', 'pending'])
})

test('a plan that has the id of the call which proposed it is not mistaken for that call', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.say(panel, 'build a bank')
  const { agent } = page.run()
  const plan = { planId: 'p', planSummary: 'Bank', planDescription: '', planBody: '', planSteps: ['Safe'] }
  await page.after(() => {
    // Call and plan share the id "p". Plan events look for their row among plan rows only, so the
    // discard must leave the call without a plan status.
    agent.send({ type: 'tool-call', toolUseId: 'p', name: 'propose_plan', input: {} })
    agent.send({ type: 'plan-updated', ...plan })
    agent.send({ type: 'plan-discarded', planId: 'p' })
  })
  const statuses = panel.get().log.map(({ kind, planStatus }) => [kind, planStatus])
  expect(statuses.slice(1)).toEqual([
    ['tool-call', undefined],
    ['plan', 'discarded'],
  ])
})

test('a plan cannot be built while its revision is still being written', async () => {
  const { page, panel } = await startWithPlan()
  await page.say(panel, 'two doors')
  await page.after(panel.approvePlanBuild)
  await page.after(() => page.main.revisePlan(page.run()))
  // The revision has arrived but its run has not finished, so this second attempt must be ignored
  // like the first.
  await page.after(panel.approvePlanBuild)
  expect(page.main.asked('agent:approvePlanDraft')).toEqual([])
})
