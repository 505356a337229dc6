import type { AgentCore } from '../agent/core.ts'
import type { StudioClient, StudioLink } from '../studio/client.ts'
import { linkToWindow } from '../studio/studio-windows.ts'

/** Studio as a session sees it: the window in which the user works, over whichever client the core holds now. */
export function createStudioView({ state, link }: Pick<AgentCore, 'state' | 'link'>, openedOn: StudioClient) {
  function currentLink(): StudioLink {
    const client = state.studio ?? openedOn
    const placeId = state.snapshot?.placeId
    // A chat that works in another place makes that window the active one, and the session must not follow it there.
    const usedWindows = [client.switchedTo(), ...[...state.runs.values()].map((run) => run.windowId)]
    return usedWindows.some((id) => id && id !== placeId) ? linkToWindow(client, placeId) : client
  }

  const studio = new Proxy({} as StudioLink, { get: (_, member: keyof StudioLink) => currentLink()[member] })

  return {
    studio,

    /** Without a window nobody polls Studio, so this also restarts a lost link and updates the open project. */
    async activePlace(): Promise<string | undefined> {
      if (!state.studio || state.studio.hasExited()) await link.refresh()
      const placeId = (await studio.getActiveStudioId())?.trim() || undefined
      // Not waited for: a Studio that names no window may not answer at all.
      if (!placeId) void link.refresh()
      else if (placeId !== state.snapshot?.placeId) await link.refresh()
      return placeId
    },
  }
}
