import { expect, test } from 'vitest'
import { STUDIO_TOOL_NAMES as names } from '../../../shared/tool-names.ts'
import { createPrompts } from '../../prompts/prompts.ts'
import { userControl } from '../control/control-fixture.ts'
import type { ActiveRun } from '../core-state.ts'
import { createTurnPrompt } from './turn-prompt.ts'

const readRequest = async () => ''

test('a skill whose text the session lacks can be loaded again', async () => {
  const control = await userControl()
  const run = control.startRun('chat')
  const prompts = createPrompts()
  const load = (name: string) => prompts.skills.activate(run.chatKey, name, undefined, name.repeat(15_000))
  load('a')
  load('b')

  const turn = createTurnPrompt({
    ...control,
    run,
    prompts,
    task: 'Go on',
    rewinds: false,
    facts: { studio: '', notes: '' },
    readRequest,
  })
  await turn.message(undefined)
  expect(load('b').first).toBe(false)
  // There was no room for both.
  expect(load('a').first).toBe(true)

  turn.forget()
  expect(load('b').first).toBe(true)
  expect(load('b').first).toBe(false)
})

test('the agent hears of the user’s switch to plan mode with the next message, of its own it knows', async () => {
  const control = await userControl()
  const prompts = createPrompts()
  const facts = { studio: '', notes: '' }
  /** What a message brings, and what happens in its run. */
  async function turn(happen: (run: ActiveRun) => unknown = () => {}) {
    const run = control.startRun('chat')
    const options = { ...control, run, prompts, task: 'Go on', sessionId: 's', rewinds: false, facts, readRequest }
    const { message, commit } = createTurnPrompt(options)
    const text = String((await message('s')).message.content)
    commit('s')
    await happen(run)
    commit()
    return text
  }

  await turn(() => control.planMode.setPlanMode('chat', true))
  expect(await turn()).toContain('Plan mode is on')
  expect(await turn(() => control.planMode.setPlanMode('chat', false))).toBe('Go on')
  expect(await turn()).toContain('the user wants you to proceed without planning')

  await turn(async (run) => control.cards.approveReview((await control.waiting(run, names.enterPlanMode)).id))
  expect(await turn()).toBe('Go on')

  async function reviseAPlan(run: ActiveRun) {
    const plan = { plan_summary: 'Shop', plan_description: 'A shop', plan_body: '# Shop', plan_steps: ['Build it'] }
    await control.cards.approveReview((await control.waiting(run, names.proposePlan, plan)).id, {
      planFeedback: 'Sell hats',
    })
    control.planMode.plansOf(run).onUpdatePlan([{ op: 'add_step', text: 'Add hats' }])
  }
  await turn(reviseAPlan)
  await control.planMode.approvePlanDraft('chat')
  const building = await turn()
  expect(building).toContain('Plan approved by the user. Execute the steps in order:\n1. Build it\n2. Add hats')
  expect(building).not.toContain('without planning')
  expect(await turn()).toBe('Go on')

  await turn(reviseAPlan)
  control.planMode.discardPlanDraft('chat')
  expect(await turn()).toContain('Plan mode is off now')
})

test('a session is told what it does not know: after it was summed up everything, after a failed try the rest', async () => {
  const control = await userControl()
  const run = control.startRun('chat')
  const prompts = createPrompts()
  const turn = (studio: string) => {
    const facts = { studio, notes: '' }
    const options = { ...control, run, prompts, task: 'Go on', sessionId: 's', rewinds: false, facts, readRequest }
    return createTurnPrompt(options)
  }
  const textOf = async ({ message }: ReturnType<typeof turn>) => String((await message('s')).message.content)

  const first = turn('A shop')
  expect(await textOf(first)).toMatch(/A shop.*Go on$/s)
  first.commit('s')
  // Only the command to sum it up was sent.
  turn('A bank').commit('s')
  const second = turn('A bank')
  expect(await textOf(second)).toContain('A bank')
  second.commit('s')
  const third = turn('A bank')
  expect(await textOf(third)).toBe('Go on')
  third.commit('s')
  third.forget()
  third.commit()
  expect(await textOf(turn('A bank'))).toMatch(/A bank.*Go on$/s)
})
