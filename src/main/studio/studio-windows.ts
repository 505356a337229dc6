import { type Outcome, refuse } from '../../shared/outcome.ts'
import { isPlaceKey } from '../../shared/place-keys.ts'
import { PLACE_CHANGED } from '../../shared/run-failures.ts'
import type { StudioWindow } from '../../shared/studio.ts'
import type { StudioClient, StudioLink } from './client.ts'
import { parseStudioWindows } from './result.ts'

type WindowId = string | null | undefined

/** Kept short, because the user has just approved the card and looks at it. */
const CHECK_TIMEOUT_MS = 5_000

/** The open Studio windows. None when Studio does not respond. */
export async function openWindows(
  studio: Pick<StudioLink, 'call'>,
  options?: { timeout: number },
): Promise<StudioWindow[]> {
  return parseStudioWindows(await studio.call('list_roblox_studios', {}, options))
}

/** A link to this window, however many places are open. `stopped` ends the tries of a run's changes. */
export const linkToWindow = (studio: StudioClient, windowId: WindowId, stopped?: AbortSignal): StudioLink =>
  windowId && !isPlaceKey(windowId) ? studio.forWindow(windowId, stopped) : studio

/** True only when the window is surely closed. Which one is active says nothing: every chat's calls change that. */
export async function isWindowClosed(studio: StudioClient, windowId: WindowId): Promise<boolean> {
  if (!windowId || isPlaceKey(windowId)) return false
  const windows = await openWindows(studio, { timeout: CHECK_TIMEOUT_MS })
  return windows.length > 0 && !windows.some(({ id }) => id === windowId)
}

/** Refuses a change whose Studio window was closed, so that the change never reaches another place. */
export async function checkPlaceUnchanged({ studio }: { studio?: StudioClient }, windowId: WindowId): Promise<Outcome> {
  if (!studio || !(await isWindowClosed(studio, windowId))) return { ok: true }
  return refuse(
    `${PLACE_CHANGED} Refusing to apply it to a different place. Switch back to the original place (or start a new run against the current one).`,
  )
}
