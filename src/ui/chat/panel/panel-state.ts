import type { ReviewRecord } from '../../../shared/reviews.ts'
import type { PanelStatus } from '../panel-status.ts'
import { hasMoreToSend, holdsMessages, isAtWork } from './activity.ts'
import type { ChatPanelState } from './controller.ts'

const REVIEW_LABELS: Record<ReviewRecord['kind'], string> = {
  edit: 'Approve script edit',
  execute: 'Approve command',
  action: 'Approve action',
  questions: 'Answer questions',
  'plan-mode': 'Plan mode',
  'asset-pick': 'Choose an asset',
  plan: 'Review plan',
}

/** What the chat needs from the user, in words. Undefined when it needs nothing. */
export function needsInputLabel({
  review,
  pendingPlanDraft,
}: Pick<ChatPanelState, 'review' | 'pendingPlanDraft'>): string | undefined {
  if (review) return REVIEW_LABELS[review.review.kind]
  return pendingPlanDraft && 'Build plan'
}

/** Only system rows are left. Such a chat is not listed, so its panel must hand its draft on. */
const isEmptied = (state: ChatPanelState): boolean =>
  state.chatId !== undefined &&
  state.historyReady &&
  state.log.every(({ kind }) => kind === 'system') &&
  !isAtWork(state)

export function panelStatusOf(state: ChatPanelState): PanelStatus {
  const label = needsInputLabel(state)
  return {
    busy: state.busy,
    hasMoreToSend: hasMoreToSend(state),
    holdsMessages: holdsMessages(state),
    needsInput: label !== undefined,
    label,
    isEmptied: isEmptied(state),
  }
}

/** Plan mode as the user has set it, though the agent may learn of it only with the next message. */
export const shownPlanMode = ({ planMode, planModeNext }: ChatPanelState): boolean => planModeNext ?? planMode
