import { AsyncLocalStorage } from 'node:async_hooks'
import type { AgentCore } from '../agent/core.ts'
import type { StudioClient, StudioLink } from '../studio/client.ts'
import { linkToWindow } from '../studio/studio-windows.ts'

/** Studio as a session sees it: the window in which the user works, over whichever client the core holds now. */
export function createStudioView({ state, link }: Pick<AgentCore, 'state' | 'link'>, openedOn: StudioClient) {
  /** The place in which a tool call began: the user may open another one before it has ended. */
  const placeOfCall = new AsyncLocalStorage<string | undefined>()

  function currentLink(): StudioLink {
    const client = state.studio ?? openedOn
    const begunIn = placeOfCall.getStore()
    // An earlier version of Studio would have to be switched to the window each time, over the user's own choice.
    const isSwitched = client.listTools().some(({ name }) => name === 'set_active_studio')
    if (begunIn && !isSwitched) return linkToWindow(client, begunIn)
    const placeId = state.snapshot?.placeId
    // A chat that works in another place makes that window the active one, and the session must not follow it there.
    const usedWindows = [client.switchedTo(), ...[...state.runs.values()].map((run) => run.windowId)]
    return usedWindows.some((id) => id && id !== placeId) ? linkToWindow(client, placeId) : client
  }

  const studio = new Proxy({} as StudioLink, { get: (_, member: keyof StudioLink) => currentLink()[member] })

  return {
    studio,

    /** All that the work asks of Studio goes to this place. */
    inPlace: <Result>(placeId: string | undefined, work: () => Promise<Result>) => placeOfCall.run(placeId, work),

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
