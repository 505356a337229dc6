import { createLspBridge } from './lsp-bridge.ts'
import { createStackBridge } from './stack-bridge.ts'
import { appVersion, createTesselyn } from './tesselyn.ts'
import { type RawWire, typedWire } from './wire.ts'

/** The three objects through which alone the page reaches the main process. */
export function createBridges(raw: RawWire, launch: { arguments: readonly string[]; platform: string }) {
  const wire = typedWire(raw)
  return {
    tesselyn: createTesselyn(wire, raw, { version: appVersion(launch.arguments), platform: launch.platform }),
    stackBridge: createStackBridge(wire),
    lspBridge: createLspBridge(wire),
  }
}

export type Bridges = ReturnType<typeof createBridges>
