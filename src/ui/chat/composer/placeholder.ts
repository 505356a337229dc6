import { isTurnInProgress } from '../panel/activity.ts'
import type { ChatPanelState } from '../panel/controller.ts'
import { shownPlanMode } from '../panel/panel-state.ts'
import { isMutatingReview } from '../panel/reviews.ts'

/** The text in the empty field. */
export function placeholderOf(state: ChatPanelState, isFirstRun: boolean): string {
  const { review, log } = state
  if (review?.review.kind === 'questions') return 'Add more optional details'
  if (review?.review.kind === 'plan') return 'Ask about this plan or request changes…'
  if (isMutatingReview(review)) return 'Request changes or follow up…'
  if (isTurnInProgress(state)) return 'Queue a follow up…'
  if (shownPlanMode(state)) return 'Describe what to plan…'
  if (log.length > 0) return 'Follow up…'
  return isFirstRun
    ? 'Describe what you want to build or change, then press Enter'
    : 'Ask anything or describe a task...'
}
