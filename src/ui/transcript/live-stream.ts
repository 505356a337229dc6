import { change, createStore } from '../base/store.ts'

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
  const store = createStore({ text: '', thinking: '' })
  return {
    getText: () => store.get().text,
    getThinking: () => store.get().thinking,
    setText: (text) => change(store, { text }),
    setThinking: (thinking) => change(store, { thinking }),
    subscribe: store.subscribe,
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
