/** The reply and the thought that stream in right now. Only the two views that show them listen, never the log. */
export interface LiveStreamStore {
  getText(): string
  getThinking(): string
  setText(next: string): void
  setThinking(next: string): void
  /** Returns the operation that ends the subscription. */
  subscribe(tell: () => void): () => void
}

export function createLiveStreamStore(): LiveStreamStore {
  let text = ''
  let thinking = ''
  const listeners = new Set<() => void>()
  const tellAll = () => {
    for (const tell of [...listeners]) tell()
  }

  return {
    getText: () => text,
    getThinking: () => thinking,
    setText(next) {
      if (next === text) return
      text = next
      tellAll()
    },
    setThinking(next) {
      if (next === thinking) return
      thinking = next
      tellAll()
    },
    subscribe(tell) {
      listeners.add(tell)
      return () => void listeners.delete(tell)
    },
  }
}

/** What a panel's running turn streams right now. */
export interface LiveTurnState {
  store: LiveStreamStore
  hasText: boolean
  /** The thought holds more than blanks. */
  hasThinking: boolean
  thinkingStartedAt?: number
}

export const hasLiveThought = ({ hasThinking, thinkingStartedAt }: LiveTurnState): boolean =>
  hasThinking || thinkingStartedAt !== undefined
