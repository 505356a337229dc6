import { CALL_PLAN_DISCARDED } from '../../../shared/chats.ts'
import type { PlanDocument } from '../../../shared/plans.ts'
import { STUDIO_TOOL_NAMES as tools } from '../../../shared/tool-names.ts'
import type { Stage } from './stage.ts'

/** The page shows feedback on a plan once the bridge has accepted it. A reply without delay would stand above it. */
const FEEDBACK_REPLY_MS = 500

/** Writes the plan in plan mode and waits for the user. False when the plan is not to be built. */
export async function proposePlan(
  { runId, run, wait, send, call, result, fail, say }: Stage,
  plan: PlanDocument,
  writingMs: number,
) {
  const toolUseId = `mock-call-${runId}-wp`
  const planId = `mock-plan-${runId}`
  const toolName = tools.proposePlan

  run.setPlanMode(true)
  send({ type: 'tool-input-start', name: toolName, toolUseId })
  await wait(writingMs)
  call(toolUseId, toolName, { summary: plan.planSummary })
  send({ type: 'plan-updated', planId, ...plan })
  const { isApproved, planFeedback } = await run.ask(toolUseId, { kind: 'plan', toolName, planId, ...plan })
  if (isApproved) {
    result(toolUseId, 'Plan approved')
    run.setPlanMode(false)
    send({ type: 'plan-approved', planId, ...plan })
  } else {
    if (planFeedback) result(toolUseId, 'The user wants the plan revised.')
    else fail(toolUseId, CALL_PLAN_DISCARDED)
    send({ type: 'plan-discarded', planId })
    if (planFeedback) await wait(FEEDBACK_REPLY_MS)
    say("I'll revise the plan with you.")
  }
  return isApproved
}

const SHOP_PLAN: PlanDocument = {
  planSummary: 'Shop with saved slots',
  planDescription: 'A shop screen whose purchases are kept in a DataStore.',
  planBody: [
    '## Approach',
    '1. Add a `ShopService` that loads and saves each player’s slots.',
    '2. Build the shop screen with its item cards.',
    '3. Buy on the server, then tell the screen.',
  ].join('\n'),
  planSteps: ['Add ShopService', 'Build shop UI', 'Wire purchases'],
}

const PLANNING = { input: 3000, output: 90, dollars: 0.0014, turns: 2, durationMs: 1800 }

export async function proposeShop(stage: Stage) {
  await stage.at(300)
  stage.begin()
  if (await proposePlan(stage, SHOP_PLAN, 2500)) stage.say('The build starts now.')
  stage.end(PLANNING)
}

const SWITCH_DELAY_MS = 5000

export async function switchToPlanning({ runId, run, at, wait, begin, call, result, fail, say, end }: Stage) {
  const toolUseId = `mock-call-${runId}-plan`
  const toolName = tools.enterPlanMode
  const reason = SHOP_PLAN.planSummary

  await at(400)
  begin()
  call(toolUseId, toolName, { reason })
  const { isApproved } = await run.ask(toolUseId, {
    kind: 'plan-mode',
    toolName,
    reason,
    autoAcceptAt: Date.now() + SWITCH_DELAY_MS,
    delayMs: SWITCH_DELAY_MS,
  })
  if (isApproved) {
    result(toolUseId, 'Switched to plan mode')
    run.setPlanMode(true)
  } else {
    fail(toolUseId, 'Proceeding without planning')
  }
  await wait(300)
  say(
    isApproved
      ? "Plan mode is on. I'll explore the place without changing anything, then write a plan for you to review first."
      : "I'll build it directly, then.",
  )
  end(PLANNING)
}
