/** What the model is told about plan mode. */

import { CALL_PLAN_DISCARDED, CALL_PLAN_LEFT } from '../../shared/chats.ts'

export const ENTER_PLAN_MODE_TOOL_DESCRIPTION = [
  'Switch this chat into plan mode before building something non-trivial, so the user can shape the approach before any place change.',
  'Use when: a new feature or system spanning several scripts or services; more than one reasonable approach; changing remotes, saved data or other shared contracts; or an ask vague enough that a wrong guess wastes real work. Call it as soon as you know, before editing anything.\nSkip for: small or fully specified changes, questions, and fixing a known error.',
  'The user sees a short countdown and can cancel. Once on, you get propose_plan and update_plan, and place changes are blocked until the user approves the plan.',
].join('\n\n')

export const PLAN_MODE_ON_MESSAGE = [
  'Plan mode is on. Place changes are blocked until the user approves a plan.',
  '1. Explore read-only: read what the change touches (parallel reads; an explore subagent for broad sweeps). Do not re-read what you already have.',
  '2. If a decision would change the plan and you cannot infer it, ask_question.',
  '3. Call propose_plan. Your turn ends there; the user Builds it or replies with feedback (then revise with update_plan).',
  'Never ask for plan approval in prose.',
].join('\n')

const reminder = (text: string) => `<plan_mode>\n${text}\n</plan_mode>`

export const PLAN_MODE_REMINDER = reminder(PLAN_MODE_ON_MESSAGE)

export const PLAN_MODE_OFF_REMINDER = reminder('Plan mode is off now, whatever was said about it earlier.')

export const PLAN_MODE_LEFT_REMINDER = reminder(
  'Plan mode is off: the user wants you to proceed without planning. You can change the place again; if the work has several steps, set a task_list checklist first.',
)

/** Plan mode ends with the application, whether or not the user has decided about the plan. */
export const PLAN_UNANSWERED_REMINDER = reminder(
  'Plan mode is off, because Orvane was closed before the user answered your last plan. They have neither approved nor rejected it: build it only if they ask for it.',
)

export const PLAN_MODE_BLOCKED_MESSAGE =
  'Plan mode: place changes are blocked until the user approves your plan. Finish exploring, then call propose_plan.'

export const PLAN_MODE_DECLINED_MESSAGE =
  'The user wants you to proceed without planning. Build it directly; if the work has several steps, set a task_list checklist first and tick it as you go. Do not call enter_plan_mode again for this request.'

export const PLAN_DISCARDED_MESSAGE = `${CALL_PLAN_DISCARDED} Do not build it and do not call propose_plan again unless they ask. Reply briefly and wait for their next instruction.`

export const PLAN_LEFT_MESSAGE = `${CALL_PLAN_LEFT} Do not build it. You may change the place again only if they ask for changes; otherwise reply briefly and wait.`

export const PLAN_PARKED_MESSAGE = 'Turn ended at propose_plan — waiting for plan approval before continuing.'

export const PLAN_ALREADY_PENDING_MESSAGE =
  'A plan draft is already pending — revise it with update_plan patches instead of calling propose_plan again.'

export const PLAN_AWAITS_BUILD_MESSAGE = 'Plan awaiting Build approval — approve the plan before making place changes.'
