import { CALL_DISCONNECTED, CALL_STOPPED } from '../../../shared/chats.ts'
import { ASKING } from '../../transcript/steps/live-status.ts'
import type { ChatLog } from './chat-log.ts'
import type { CurrentRun } from './current-run.ts'
import type { LiveText } from './live-text.ts'
import type { Plans } from './plans.ts'
import type { Reviews } from './reviews.ts'
import type { EventHandlers } from './run-events.ts'

export interface ReviewEventsOptions {
  log: ChatLog
  live: LiveText
  run: CurrentRun
  reviews: Reviews
  plans: Plans
}

/** The agent asks the user, or needs no answer any more. */
export const reviewEvents = ({ log, live, run, reviews, plans }: ReviewEventsOptions) =>
  ({
    'review-requested'({ toolUseID, review }, runId) {
      reviews.park({ runId, toolUseID, review })
      if (review.kind !== 'plan') {
        run.waitForUser(review.kind === 'questions' ? ASKING : false)
        return
      }
      plans.proposed(review)
      live.clear()
      run.rest()
    },

    'review-resolved'({ toolUseID, outcome, reason }) {
      reviews.resolved(toolUseID, outcome)
      if (outcome !== 'cancelled') return
      const text = reason === 'disconnect' ? CALL_DISCONNECTED : CALL_STOPPED
      const { parentToolUseId } = log.rows().findLast(({ toolUseId }) => toolUseId === toolUseID) ?? {}
      log.appendLog('tool-result', text, { toolError: true, toolUseId: toolUseID, parentToolUseId })
    },
  }) satisfies Partial<EventHandlers>
