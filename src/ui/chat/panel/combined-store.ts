import type { ReadableStore } from '../../base/store.ts'

type Merged<Stores extends readonly ReadableStore<object>[]> = Stores extends readonly [
  ReadableStore<infer First>,
  ...infer Rest extends readonly ReadableStore<object>[],
]
  ? First & Merged<Rest>
  : unknown

/** Several stores as one: all their fields side by side. A change in any of them reaches all listeners. */
export function combineStores<const Stores extends readonly ReadableStore<object>[]>(
  stores: Stores,
): ReadableStore<Merged<Stores>> {
  let parts: object[] = []
  let merged = {} as Merged<Stores>

  return {
    get() {
      const now = stores.map((store) => store.get())
      if (parts.length === 0 || now.some((part, i) => part !== parts[i])) {
        parts = now
        merged = Object.assign({}, ...now)
      }
      return merged
    },
    subscribe(tell) {
      const ends = stores.map((store) => store.subscribe(tell))
      return () => {
        for (const end of ends) end()
      }
    },
  }
}
