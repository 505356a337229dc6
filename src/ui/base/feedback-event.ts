export interface FeedbackRequest {
  rating?: 'up' | 'down'
  chatId?: string
  modelId?: string | null
}

const EVENT = 'orvane-open-feedback'

/** Opens the feedback dialog from anywhere in the window. */
export const openFeedback = (request: FeedbackRequest = {}): void =>
  void window.dispatchEvent(new CustomEvent<FeedbackRequest>(EVENT, { detail: request }))

/** Returns the operation that ends the subscription. */
export function onOpenFeedback(tell: (request: FeedbackRequest) => void): () => void {
  const hear = (event: Event) => tell((event as CustomEvent<FeedbackRequest | null>).detail ?? {})
  window.addEventListener(EVENT, hear)
  return () => window.removeEventListener(EVENT, hear)
}
