import { type ComponentType, useEffect } from 'react'
import { createStore, useStore } from './store.ts'

/**
 * A view whose code loads when it is first mounted, and which draws nothing until then. React's own `lazy` would hold
 * it back for another 300 ms, which is meant for networks and not for a file on the disk.
 */
export function lazyView<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  const code = createStore<{ View?: ComponentType<Props>; error?: unknown }>({})
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each view, at the top of a module
  return function LazyView(props: Props) {
    const { View, error } = useStore(code, (state) => state)
    useEffect(() => {
      if (View) return
      load().then(
        (View) => code.set({ View }),
        (error) => code.set({ error }),
      )
    }, [View])
    if (error) throw error
    return View && <View {...props} />
  }
}
