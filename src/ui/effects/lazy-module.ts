import { useEffect } from 'react'
import { createStore, useStore } from '../base/store.ts'

/** A module that is loaded when a view first needs it. After a failed load, the next view tries again. */
export function lazyModule<Module>(importModule: () => Promise<Module>) {
  const store = createStore<Module | undefined>(undefined)
  let isRequested = false

  function load() {
    if (isRequested) return
    isRequested = true
    importModule().then(store.set, (cause) => {
      isRequested = false
      console.warn('[effects] not loaded', { cause })
    })
  }
  return { store, load }
}

/**
 * The module, or undefined until it is there. Unlike with `React.lazy`, the view stays mounted meanwhile, and a failed
 * load costs only the effect.
 */
export function useLazyModule<Module>({ store, load }: ReturnType<typeof lazyModule<Module>>, isNeeded = true) {
  useEffect(() => {
    if (isNeeded) load()
  }, [load, isNeeded])
  return useStore(store, (module) => module)
}
