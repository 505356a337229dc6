/**
 * Studio holds an open place several times: "Edit" is what is saved. A running game has a "Server" and a "Client" copy,
 * which end with Play, and today's Studio locks "Edit" meanwhile.
 */

import type { StudioState } from '../../shared/studio.ts'
import type { StudioLink } from './client.ts'
import type { StudioResult } from './result.ts'

/** The copy in which the whole place can be read now: a client lacks the scripts and the storage of the server. */
export function wholePlaceModel(state?: StudioState): 'Edit' | 'Server' {
  const models = state?.availableDataModels ?? []
  return models.includes('Server') && !models.includes('Edit') ? 'Server' : 'Edit'
}

/** For calls that only read or compute: they do without the saved place while that is locked. */
export const readableModel = async (studio: Pick<StudioLink, 'getStudioState'>): Promise<string> =>
  wholePlaceModel((await studio.getStudioState()).state)

/**
 * Runs Luau that changes the saved place. Where Studio has locked it, Play is stopped first; `takePlayStoppedNote` of the
 * link tells so.
 */
export async function changeSavedPlace(
  studio: Pick<StudioLink, 'call' | 'getStudioState' | 'ensureEditMode'>,
  code: string,
): Promise<StudioResult> {
  if ((await readableModel(studio)) !== 'Edit') await studio.ensureEditMode()
  return studio.call('execute_luau', { code, datamodel_type: 'Edit' })
}
