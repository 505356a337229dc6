import { useRef, useSyncExternalStore } from 'react'

export interface Store<State> {
  get(): State
  set(next: State): void
  /** Returns the operation that ends the subscription. */
  subscribe(tell: () => void): () => void
}

export type ReadableStore<State> = Pick<Store<State>, 'get' | 'subscribe'>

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

/** Takes over new values for some fields. Listeners hear of it only when one of them is really new. */
export function change<State extends object>(store: Store<State>, fields: Partial<State>): void {
  const state = store.get()
  const keys = Object.keys(fields) as (keyof State)[]
  if (keys.some((key) => !Object.is(state[key], fields[key]))) store.set({ ...state, ...fields })
}

/** Pick something the state already holds: what the picker makes anew is a change on every look. */
export const useStore = <State, Picked>(store: ReadableStore<State>, pick: (state: State) => Picked): Picked =>
  useSyncExternalStore(store.subscribe, () => pick(store.get()))

/** These fields of the state. The view is drawn again only when one of them changes. */
export function useFields<State extends object, Field extends keyof State>(
  store: ReadableStore<State>,
  ...fields: Field[]
): Pick<State, Field> {
  const last = useRef<Pick<State, Field>>(undefined)
  return useStore(store, (state) => {
    const before = last.current
    if (!before || fields.some((field) => !Object.is(before[field], state[field]))) {
      last.current = Object.fromEntries(fields.map((field) => [field, state[field]])) as Pick<State, Field>
    }
    return last.current as Pick<State, Field>
  })
}
