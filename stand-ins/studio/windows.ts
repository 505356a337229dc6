/** How Studio's MCP server finds the window that a call is meant for, and what it tells about the open ones. */

import type { StudioWindow } from './place.ts'
import type { ServerForm } from './server-form.ts'
import { sidesFor } from './tools/tool.ts'

/** What a program sees of Studio: nothing until it has attached. */
export interface Windows {
  isAttached: boolean
  open: StudioWindow[]
  /** The ids of windows that show Studio's start page. */
  startPages: string[]
}

export const REFUSALS = {
  notAttached: 'Unable to reach Roblox Studio right now. Ask the user to confirm Studio is open.',
  noStudio:
    'No Roblox Studio instances are connected. Ask the user to confirm that Studio is running with a place open and the MCP server enabled in Assistant settings.',
  noId: 'This call is missing the required `studio_id` argument. Call `list_roblox_studios` to get the connected instance ids, then include `studio_id` on every tool call.',
  unknownId:
    'The requested `studio_id` is not connected — that Roblox Studio instance may have been closed or its place unloaded. Call `list_roblox_studios` for the current instances.',
}

export function windowOfCall(studioId: unknown, { isAttached, open, startPages }: Windows, form: ServerForm) {
  if (!isAttached) throw new Error(REFUSALS.notAttached)
  if (open.length + startPages.length === 0) throw new Error(REFUSALS.noStudio)
  const [first] = open
  if (studioId === undefined && first && open.length === 1 && form !== 'strict') return first
  if (studioId === undefined) throw new Error(REFUSALS.noId)
  const named = open.find(({ id }) => id === studioId)
  if (!named) throw new Error(REFUSALS.unknownId)
  return named
}

/** What "get_studio_state" tells. */
export async function stateOf({ place }: Pick<StudioWindow, 'place'>, form: ServerForm): Promise<string> {
  const sides = await sidesFor(place, form)
  return [
    `- Current Studio Mode: ${sides.includes('Server') ? 'Play' : 'Edit'}`,
    `- Available DataModels: ${sides.join(', ')}`,
    `- Focused DataModel in the viewport: ${sides.includes('Client') ? 'Client' : sides.at(-1)}`,
  ].join('\n')
}

export async function listWindows({ isAttached, open, startPages }: Windows, form: ServerForm): Promise<string> {
  if (!isAttached) return JSON.stringify({ studios: [] })
  const places = open.map(async (window) => {
    const { name, placeId, universeId } = window.place
    const state = await stateOf(window, form)
    const mode = /Mode: (\w+)/.exec(state)?.[1]
    return placeId === 0
      ? { id: window.id, mode, name, persistedToCloud: false, file: `/Users/dev/Documents/${name}.rbxl`, state }
      : {
          id: window.id,
          mode,
          name: `${name} (placeId: ${placeId})`,
          persistedToCloud: true,
          placeId,
          universeId,
          state,
        }
  })
  const empty = startPages.map((id) => ({ id, mode: 'Unavailable', name: null, state: 'Place is not open' }))
  return JSON.stringify({ studios: [...(await Promise.all(places)), ...empty] })
}
