import type { SDKUserMessage } from '@anthropic-ai/claude-agent-sdk'
import type { RunImage } from '../../../shared/agent-events.ts'
import { PLAN_MODE_REMINDER } from '../../prompts/plan-messages.ts'
import type { Prompts } from '../../prompts/prompts.ts'
import type { TurnContextInput } from '../../prompts/turn-context.ts'
import type { PlanMode } from '../control/plan-mode.ts'
import { formatPlanApproval } from '../control/plan-tools.ts'
import type { ActiveRun } from '../core-state.ts'
import { userMessage } from '../runtime/conversation.ts'

export interface TurnPromptOptions {
  run: ActiveRun
  task: string
  images?: RunImage[]
  sessionId?: string
  /** The session goes on from an earlier point. */
  rewinds: boolean
  facts: Pick<TurnContextInput, 'studio' | 'notes' | 'news' | 'heardPlanMode' | 'hasUnansweredPlan'>
  /** Called once a session has the news. */
  onNewsTold?(): void
  prompts: Pick<Prompts, 'turns' | 'skills'>
  planMode: Pick<PlanMode, 'isOn' | 'learnedBy' | 'untoldApproval' | 'markApprovalTold'>
}

/** The user's task with what the session does not know yet, and the account of what it knows afterwards. */
export function createTurnPrompt(options: TurnPromptOptions) {
  const { run, task, images, sessionId, rewinds, facts, prompts, planMode, onNewsTold } = options
  const skills = () => prompts.skills.list(run.chatKey)
  const planModeText = (isOn: boolean) => (run.mode === 'agent' && isOn ? PLAN_MODE_REMINDER : '')
  const approved = run.mode === 'agent' ? planMode.untoldApproval(run.planKey) : undefined
  let toldPlanMode = false
  let prepared = prepare(sessionId)
  let knownBy: string | undefined
  /** A run that only compacts its session tells it nothing. */
  let isTold = false
  let isCompacted = false

  function prepare(session: string | undefined) {
    toldPlanMode = planMode.isOn(run.planKey)
    const turn = prompts.turns.prepare(run.chatKey, session, rewinds, {
      ...facts,
      skills: skills(),
      planMode: planModeText(toldPlanMode),
      approval: approved && formatPlanApproval(approved),
      resumed: sessionId !== undefined,
    })
    // So that the agent gets them again when it asks for them.
    for (const skill of turn.omitted) prompts.skills.deactivate(run.chatKey, skill)
    return turn
  }

  function message(): SDKUserMessage {
    isTold = true
    return userMessage(prepared.reminder ? `${prepared.reminder}\n\n${task}` : task, images)
  }

  return {
    message,

    /** The same task for a session that knows nothing of the chat. */
    messageAfresh() {
      prepared = prepare(undefined)
      return message()
    },

    /** Called when a session has the message, and once more when the run is done. */
    commit(session = knownBy) {
      if (session && isTold && !knownBy && facts.news) onNewsTold?.()
      knownBy = session
      if (!session || !isTold || isCompacted) return
      if (approved) planMode.markApprovalTold(run.planKey, approved)
      prepared.commit(session, skills(), planModeText(planMode.learnedBy(run) ?? toldPlanMode))
    },

    /** After a compaction, the session may have lost any of its context. */
    forget() {
      isCompacted = true
      prompts.turns.reset(run.chatKey)
      prompts.skills.markCompacted(run.chatKey)
    },
  }
}

export type TurnPrompt = ReturnType<typeof createTurnPrompt>
