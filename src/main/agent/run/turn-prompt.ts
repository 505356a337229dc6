import type { SDKUserMessage } from '@anthropic-ai/claude-agent-sdk'
import { AUTO_CONTINUE_PROMPT, type RunImage } from '../../../shared/agent-events.ts'
import { PLAN_MODE_REMINDER } from '../../prompts/plan-messages.ts'
import type { Prompts } from '../../prompts/prompts.ts'
import type { TurnContextInput, TurnContextPlan } from '../../prompts/turn-context.ts'
import type { PlanMode } from '../control/plan-mode.ts'
import { formatPlanApproval } from '../control/plan-tools.ts'
import type { ActiveRun } from '../core-state.ts'
import { userMessage } from '../runtime/conversation.ts'

export interface TurnPromptOptions {
  run: ActiveRun
  task: string
  images?: RunImage[]
  /** The chat's earlier session. */
  sessionId?: string
  /** The session goes on from an earlier point. */
  rewinds: boolean
  facts: Pick<TurnContextInput, 'studio' | 'notes' | 'news' | 'hasUnansweredPlan'>
  /** All that the user has asked for in the chat's current turn. Empty when the chat does not hold it. */
  readRequest(): Promise<string>
  /** Called once a session has the news. */
  onNewsTold?(): void
  prompts: Pick<Prompts, 'turns' | 'skills'>
  planMode: Pick<PlanMode, 'isOn' | 'isLeftByUser' | 'learnedBy' | 'untoldApproval' | 'markApprovalTold'>
}

/** For a session that knows neither the request nor what was done for it. */
const continueAfresh = (request: string) =>
  `${AUTO_CONTINUE_PROMPT} You no longer know what you did, so look at what the place holds before you change it. The request was:\n\n${request}`

/** Puts what the session does not know yet in front of the user's task, and records what the session was told. */
export function createTurnPrompt(options: TurnPromptOptions) {
  const { run, task, images, sessionId, rewinds, facts, prompts, planMode, readRequest, onNewsTold } = options
  const skills = () => prompts.skills.list(run.chatKey)
  const planModeText = (isOn: boolean) => (run.mode === 'agent' && isOn ? PLAN_MODE_REMINDER : '')
  const approved = run.mode === 'agent' ? planMode.untoldApproval(run.planKey) : undefined
  let toldPlanMode = false
  /** A run that only compacts its session tells it nothing. */
  let prepared: TurnContextPlan | undefined
  let knownBy: string | undefined
  let isCompacted = false

  function prepare(session: string | undefined) {
    toldPlanMode = planMode.isOn(run.planKey)
    const turn = prompts.turns.prepare(run.chatKey, session, rewinds, {
      ...facts,
      skills: skills(),
      planMode: planModeText(toldPlanMode),
      hasLeftPlanMode: run.mode === 'agent' && planMode.isLeftByUser(run.planKey),
      approval: approved && formatPlanApproval(approved),
      resumed: sessionId !== undefined,
    })
    // There was no room for these skills, so the agent must get their texts when it asks for them again.
    for (const skill of turn.omitted) prompts.skills.deactivate(run.chatKey, skill)
    return turn
  }

  return {
    /**
     * The first message for this session. A new one knows neither the chat nor, when the task `isBegun`, what was done for
     * it already.
     */
    async message(session: string | undefined, { isBegun = false } = {}): Promise<SDKUserMessage> {
      prepared = prepare(session)
      const isContinued = !session && (isBegun || task === AUTO_CONTINUE_PROMPT)
      const text = isContinued ? continueAfresh((await readRequest()) || task) : task
      return userMessage(prepared.reminder ? `${prepared.reminder}\n\n${text}` : text, images)
    },

    /** Called when a session has the message, and once more when the run is done. */
    commit(session = knownBy) {
      if (session && prepared && !knownBy && facts.news) onNewsTold?.()
      knownBy = session
      if (!session || !prepared || isCompacted) return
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
