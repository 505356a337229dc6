import type { Outcome } from '../../shared/outcome.ts'
import type { StudioClient, StudioLink } from '../studio/client.ts'
import type { CoreState } from './core-state.ts'
import { isProjectKey } from './place-names.ts'

/** Whether what was meant for a Studio window may still be applied. Fails only when another one is surely active. */
export async function checkPlaceUnchanged(
  { studio }: Pick<CoreState, 'studio'>,
  windowId: string | null | undefined,
): Promise<Outcome> {
  if (!windowId || !studio || isProjectKey(windowId)) return { ok: true }
  const active = await studio.getActiveStudioId()
  if (!active || active === windowId) return { ok: true }
  return {
    ok: false,
    error:
      'The active Roblox Studio place changed since this was proposed. Refusing to apply it to a different place. Switch back to the original place (or start a new run against the current one).',
  }
}

/** Reaches the window for which something was meant, however many places are open. */
export const linkToWindow = (studio: StudioClient, windowId: string | null | undefined): StudioLink =>
  windowId && !isProjectKey(windowId) ? studio.forWindow(windowId) : studio
