/*
 * Puts the page's three bridges together over one connection. The raw wire is wrapped once and the
 * typed one is shared by all three; `createTesselyn` also gets the raw wire, for a request that
 * sends two separate arguments.
 */
import { createLspBridge } from './lsp-bridge.ts'
import { createStackBridge } from './stack-bridge.ts'
import { appVersion, createTesselyn, WINDOW_IS_BACK_ARG } from './tesselyn.ts'
import { type RawWire, typedWire } from './wire.ts'

/** The three objects through which alone the page reaches the main process. */
export function createBridges(raw: RawWire, launch: { arguments: readonly string[]; platform: string }) {
  const wire = typedWire(raw)
  return {
    tesselyn: createTesselyn(wire, raw, {
      version: appVersion(launch.arguments),
      platform: launch.platform,
      opening: launch.arguments.includes(WINDOW_IS_BACK_ARG) ? 'back' : 'new',
    }),
    stackBridge: createStackBridge(wire),
    lspBridge: createLspBridge(wire),
  }
}

export type Bridges = ReturnType<typeof createBridges>
