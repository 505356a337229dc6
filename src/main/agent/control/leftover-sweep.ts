import type { AgentSnapshot } from '../../../shared/studio.ts'
import { removeLeftoverScripts } from '../../capture/leftover-scripts.ts'
import type { StudioClient } from '../../studio/client.ts'
import { linkToWindow } from '../../studio/studio-windows.ts'
import { confirmedEdit } from './play-ownership.ts'

/** Clears each Studio window of leftover test scripts when it is first found idle in Edit, and again after each game. */
export function createLeftoverSweep(isIdle: () => boolean) {
  const sweptWindows = new WeakMap<StudioClient, Set<string | null>>()

  return (client: StudioClient, { connected, placeId, state, studios }: AgentSnapshot): void => {
    const inEdit = new Set<string | null>(studios.filter(({ isPlaying }) => isPlaying === false).map(({ id }) => id))
    if (connected && state !== null && confirmedEdit(state)) inEdit.add(placeId)
    else inEdit.delete(placeId)
    // A test cannot remove its scripts while Studio is away, or while the user plays a game of his own.
    const swept = new Set([...(sweptWindows.get(client) ?? [])].filter((windowId) => inEdit.has(windowId)))
    sweptWindows.set(client, swept)
    for (const windowId of inEdit) {
      if (swept.has(windowId) || !isIdle()) continue
      swept.add(windowId)
      const studio = linkToWindow(client, windowId)
      studio
        .nextPlayUse(() => removeLeftoverScripts(studio, isIdle))
        .catch((cause) => console.warn('[agent] leftover test scripts not removed', { windowId, cause }))
    }
  }
}
