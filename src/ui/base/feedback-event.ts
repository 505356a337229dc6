import { createStore } from './store.ts'

export interface FeedbackRequest {
  rating?: 'up' | 'down'
  chatId?: string
  modelId?: string | null
}

const EVENT = 'orvane-open-feedback'

/** Whether the window has a feedback dialog. What would open it is offered only then. */
export const feedbackDialog = createStore({ isThere: false })

/** Opens the feedback dialog from anywhere in the window. */
export const openFeedback = (request: FeedbackRequest = {}): void =>
  void window.dispatchEvent(new CustomEvent<FeedbackRequest>(EVENT, { detail: request }))

/** Returns the operation that ends the subscription. */
export function onOpenFeedback(tell: (request: FeedbackRequest) => void): () => void {
  const hear = (event: Event) => tell((event as CustomEvent<FeedbackRequest | null>).detail ?? {})
  window.addEventListener(EVENT, hear)
  feedbackDialog.set({ isThere: true })
  return () => {
    window.removeEventListener(EVENT, hear)
    feedbackDialog.set({ isThere: false })
  }
}
