import type { AgentSnapshot } from '../../../shared/studio.ts'
import { removeLeftoverScripts } from '../../capture/leftover-scripts.ts'
import type { StudioClient } from '../../studio/client.ts'
import { linkToWindow } from '../../studio/studio-windows.ts'
import { confirmedEdit } from './play-ownership.ts'

/** Clears a Studio window of leftover test scripts when it is first found idle in Edit, and again after each game. */
export function createLeftoverSweep(isIdle: () => boolean) {
  const sweptWindows = new WeakMap<StudioClient, Set<string | null>>()

  return (client: StudioClient, { connected, placeId, state }: AgentSnapshot): void => {
    const inEdit = connected && state !== null && confirmedEdit(state)
    // A test cannot remove its scripts while Studio is away, or while the user plays a game of his own.
    if (!inEdit) sweptWindows.delete(client)
    const swept = sweptWindows.get(client) ?? new Set()
    if (swept.has(placeId) || !inEdit || !isIdle()) return
    sweptWindows.set(client, swept.add(placeId))
    removeLeftoverScripts(linkToWindow(client, placeId), isIdle).catch((cause) =>
      console.warn('[agent] leftover test scripts not removed', { placeId, cause }),
    )
  }
}
