import type { AgentSnapshot } from '../../../shared/studio.ts'
import { removeLeftoverScripts } from '../../capture/leftover-scripts.ts'
import type { StudioClient } from '../../studio/client.ts'
import { linkToWindow } from '../../studio/studio-windows.ts'
import { confirmedEdit } from './play-ownership.ts'

/** Clears each Studio window of leftover test scripts, the first time that a link finds it idle in Edit. */
export function createLeftoverSweep(isIdle: () => boolean) {
  const sweptWindows = new WeakMap<StudioClient, Set<string | null>>()

  return (client: StudioClient, { connected, placeId, state }: AgentSnapshot): void => {
    // Studio may come back with the same place as it was during a test.
    if (!connected) sweptWindows.delete(client)
    const swept = sweptWindows.get(client) ?? new Set()
    if (swept.has(placeId) || !connected || !state || !confirmedEdit(state) || !isIdle()) return
    sweptWindows.set(client, swept.add(placeId))
    removeLeftoverScripts(linkToWindow(client, placeId), isIdle).catch((cause) =>
      console.warn('[agent] leftover test scripts not removed', { placeId, cause }),
    )
  }
}
