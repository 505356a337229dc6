import { useEffect } from 'react'
import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import type { BlenderInstallState } from '../../../shared/blender.ts'
import { agentFn } from '../bridges.ts'
import { createStore, useStore } from '../store.ts'

const POLL_MS = 600
/** A download that was just started has its first figures by then. */
const FIRST_LOOK_MS = 400

type BlenderCall = 'getBlenderState' | 'installBlender' | 'cancelBlenderInstall' | 'removeBlender'

export const isInstalling = (install?: BlenderInstallState): boolean =>
  install?.state === 'downloading' || install?.state === 'installing'

/** The state of the managed Blender installation. It is polled while a download or an installation runs. */
export function createBlenderInstall(bridge: () => Tesselyn | undefined = () => window.tesselyn) {
  const store = createStore<BlenderInstallState | undefined>(undefined)
  let poll: ReturnType<typeof setInterval> | undefined
  let isLoading = false

  async function call(name: BlenderCall): Promise<void> {
    try {
      const next = await agentFn(bridge(), name)?.()
      if (next) show(next)
    } catch {
      // The last known state stays.
    }
  }
  const refresh = () => call('getBlenderState')

  function show(next: BlenderInstallState) {
    if (!isInstalling(next)) {
      clearInterval(poll)
      poll = undefined
    } else {
      poll ??= setInterval(refresh, POLL_MS)
    }
    store.set(next)
  }

  return {
    ...store,
    /** Loads the first state. When that fails, the next subscriber tries again. */
    async load(): Promise<void> {
      if (store.get() || isLoading) return
      isLoading = true
      await refresh()
      isLoading = false
    },
    async start(): Promise<void> {
      await call('installBlender')
      setTimeout(refresh, FIRST_LOOK_MS)
    },
    /** What was downloaded stays for later. */
    cancel: () => call('cancelBlenderInstall'),
    remove: () => call('removeBlender'),
  }
}

const blenderInstall = createBlenderInstall()
export const { start: startBlenderInstall, cancel: cancelBlenderInstall, remove: removeBlender } = blenderInstall

/** Undefined until the main process has returned the state. */
export function useBlenderInstall(): BlenderInstallState | undefined {
  useEffect(() => void blenderInstall.load(), [])
  return useStore(blenderInstall, (install) => install)
}
