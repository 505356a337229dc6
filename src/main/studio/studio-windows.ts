import { type Outcome, refuse } from '../../shared/outcome.ts'
import { isPlaceKey } from '../../shared/place-keys.ts'
import type { StudioWindow } from '../../shared/studio.ts'
import type { StudioClient, StudioLink } from './client.ts'
import { parseStudioWindows } from './result.ts'

type WindowId = string | null | undefined

/** The user has just said yes and looks at the card, so a busy Studio is not waited for. */
const CHECK_TIMEOUT_MS = 5_000

/** The open Studio windows; none when Studio does not tell. */
export async function openWindows(
  studio: Pick<StudioLink, 'call'>,
  options?: { timeout: number },
): Promise<StudioWindow[]> {
  return parseStudioWindows(await studio.call('list_roblox_studios', {}, options))
}

/** Reaches the window for which something was meant, however many places are open. */
export const linkToWindow = (studio: StudioClient, windowId: WindowId): StudioLink =>
  windowId && !isPlaceKey(windowId) ? studio.forWindow(windowId) : studio

/** True only when the window is surely closed. Which one is active says nothing: every chat's calls change that. */
export async function isWindowClosed(studio: StudioClient, windowId: WindowId): Promise<boolean> {
  if (!windowId || isPlaceKey(windowId)) return false
  const windows = await openWindows(studio, { timeout: CHECK_TIMEOUT_MS })
  return windows.length > 0 && !windows.some(({ id }) => id === windowId)
}

/** Whether what was meant for a place may still be applied: a place that was closed is not replaced by the next one. */
export async function checkPlaceUnchanged({ studio }: { studio?: StudioClient }, windowId: WindowId): Promise<Outcome> {
  if (!studio || !(await isWindowClosed(studio, windowId))) return { ok: true }
  return refuse(
    'The active Roblox Studio place changed since this was proposed. Refusing to apply it to a different place. Switch back to the original place (or start a new run against the current one).',
  )
}
