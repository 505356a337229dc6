import { useSyncExternalStore } from 'react'

export interface Store<State> {
  get(): State
  set(next: State): void
  /** Returns the operation that ends the subscription. */
  subscribe(tell: () => void): () => void
}

/** State that several views share. */
export function createStore<State>(initial: State): Store<State> {
  let state = initial
  const listeners = new Set<() => void>()

  return {
    get: () => state,
    set(next) {
      state = next
      for (const tell of [...listeners]) tell()
    },
    subscribe(tell) {
      listeners.add(tell)
      return () => listeners.delete(tell)
    },
  }
}

/** Pick something the state already holds: what the picker makes anew is a change on every look. */
export const useStore = <State, Picked>(store: Store<State>, pick: (state: State) => Picked): Picked =>
  useSyncExternalStore(store.subscribe, () => pick(store.get()))
