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

/** Before a change of the saved place: stops Play where Studio has locked it. `withPlayStoppedNote` tells so. */
export async function unlockSavedPlace(studio: Pick<StudioLink, 'getStudioState' | 'ensureEditMode'>): Promise<void> {
  if ((await readableModel(studio)) !== 'Edit') await studio.ensureEditMode()
}

/** Tells the model when the change had to stop Play. */
export const withPlayStoppedNote = (
  studio: Pick<StudioLink, 'takePlayStoppedNote'>,
  result: StudioResult,
): StudioResult => (result.ok ? { ...result, text: result.text + studio.takePlayStoppedNote() } : result)

/** Runs Luau that changes the saved place. */
export async function changeSavedPlace(
  studio: Pick<StudioLink, 'call' | 'getStudioState' | 'ensureEditMode'>,
  code: string,
): Promise<StudioResult> {
  await unlockSavedPlace(studio)
  return studio.call('execute_luau', { code, datamodel_type: 'Edit' })
}
