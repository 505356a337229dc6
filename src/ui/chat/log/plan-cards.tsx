import type { ReactNode } from 'react'
import { useFields, useStore } from '../../base/store.ts'
import { PlanCard } from '../../transcript/cards/plan-card.tsx'
import { PlanCreatedCard } from '../../transcript/cards/plan-created-card.tsx'
import { WorkingChecklist } from '../../transcript/cards/working-checklist.tsx'
import { planCopyText } from '../../transcript/turns/log-groups.ts'
import { canBuildPlan } from '../panel/activity.ts'
import type { ChatController, ChatPanelState } from '../panel/controller.ts'
import { hasWords } from '../panel/draft.ts'
import { takesAnswer } from '../panel/reviews.ts'

/** The agent's progress: its checklist or, while it works without one, the plan that it builds. */
export function useProgressCard(panel: ChatController, inProgress: boolean): ReactNode {
  const { activeChecklist = [], activePlan, chatId } = useFields(panel, 'activeChecklist', 'activePlan', 'chatId')
  if (activeChecklist.length > 0) return <WorkingChecklist items={activeChecklist} chatId={chatId} />
  if (!inProgress || !activePlan) return undefined
  const { summary, steps, statuses } = activePlan
  const isDone = steps.every((_, i) => statuses[i] === 'done')
  return isDone ? undefined : <PlanCard summary={summary} steps={steps} statuses={statuses} />
}

/** The proposed plan that has been neither built nor discarded, whether a run waits for it or not. */
function pendingPlanOf({ review, pendingPlanDraft }: Pick<ChatPanelState, 'review' | 'pendingPlanDraft'>) {
  if (review?.review.kind !== 'plan') return pendingPlanDraft
  const { planSummary, planDescription, planSteps } = review.review
  return { summary: planSummary, description: planDescription, steps: planSteps }
}

export function PendingPlan({ panel, onViewPlan }: { panel: ChatController; onViewPlan: () => void }) {
  const state = useFields(panel, 'review', 'pendingPlanDraft', 'planMode')
  const canBuild = useStore(panel, canBuildPlan)
  const isLocked = !useStore(panel, takesAnswer)
  const hasRevisionNote = useStore(panel, hasWords)
  const plan = pendingPlanOf(state)
  if (!plan || !state.planMode) return null
  return (
    <PlanCreatedCard
      title={plan.summary}
      description={plan.description}
      disabled={isLocked}
      hasRevisionNote={hasRevisionNote}
      onViewPlan={onViewPlan}
      onBuild={canBuild ? () => void panel.approvePlanBuild() : undefined}
      onDiscard={() => void panel.discardPlan()}
    />
  )
}

/** The chat's plan in words, for a turn that says nothing else. */
export function planCopyTextOf(state: ChatPanelState): string | undefined {
  const plan = pendingPlanOf(state) ?? state.activePlan
  return plan && planCopyText(plan.summary, plan.steps)
}
