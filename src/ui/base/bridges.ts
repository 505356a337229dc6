import type { LspBridge } from '../../bridge/lsp-bridge.ts'
import type { StackBridge } from '../../bridge/stack-bridge.ts'
import type { Tesselyn } from '../../bridge/tesselyn.ts'

declare global {
  interface Window {
    tesselyn?: Tesselyn
    stackBridge?: StackBridge
    lspBridge?: LspBridge
  }
}

/** The page starts only once this bridge is there. */
export const tesselyn = (): Tesselyn => window.tesselyn as Tesselyn

/** Missing where the page runs without accounts and updates; the feature is then left out. */
export const stackBridge = (): StackBridge | undefined =>
  typeof window === 'undefined' ? undefined : window.stackBridge

/** A page can be newer than the application around it, whose bridge then lacks the latest members. */
function member<Bridge extends object, Key extends keyof Bridge>(
  bridge: Bridge | undefined,
  key: Key,
): Bridge[Key] | undefined {
  const found = bridge?.[key]
  return typeof found === 'function' ? found.bind(bridge) : undefined
}

export const agentFn = <Key extends keyof Tesselyn>(bridge: Tesselyn | undefined, key: Key) => member(bridge, key)
export const stackFn = <Key extends keyof StackBridge>(bridge: StackBridge | undefined, key: Key) => member(bridge, key)
