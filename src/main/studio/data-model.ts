/**
 * Studio holds an open place several times: "Edit" is what is saved. A running game has a "Server" and a "Client" copy,
 * which end with Play, and today's Studio locks "Edit" meanwhile.
 */

import type { StudioState } from '../../shared/studio.ts'
import type { StudioLink } from './client.ts'
import { failedResult, type StudioResult } from './result.ts'

/** The copy in which the whole place can be read now: a client lacks the scripts and the storage of the server. */
export function wholePlaceModel(state?: StudioState): 'Edit' | 'Server' {
  const models = state?.availableDataModels ?? []
  return models.includes('Server') && !models.includes('Edit') ? 'Server' : 'Edit'
}

/** For calls that only read or compute: they do without the saved place while that is locked. */
export const readableModel = async (studio: Pick<StudioLink, 'getStudioState'>): Promise<string> =>
  wholePlaceModel((await studio.getStudioState()).state)

export const PLACE_LOCKED =
  'Nothing was changed: the game is running in Studio and could not be stopped. Call start_stop_play({ is_start: false }), then try again.'

export const RUN_STOPPED_NO_CHANGE = 'The run was stopped, so nothing was changed.'

/**
 * Makes a change of the saved place. Where Studio has locked that, Play is stopped first, and `withPlayStoppedNote` tells
 * so. When Play goes on, nothing is changed: what a call adds to the running game is lost with it. The same holds once
 * `stopped` is aborted, since a game takes seconds to end.
 */
export async function inSavedPlace(
  studio: Pick<StudioLink, 'getStudioState' | 'ensureEditMode'>,
  change: () => Promise<StudioResult>,
  stopped?: AbortSignal,
): Promise<StudioResult> {
  const isLocked = async () => (await readableModel(studio)) !== 'Edit'
  const isReady = !(await isLocked()) || (await studio.ensureEditMode()) || !(await isLocked())
  if (stopped?.aborted) return failedResult('text', RUN_STOPPED_NO_CHANGE)
  return isReady ? change() : failedResult('text', PLACE_LOCKED)
}

/** Tells the model when the change had to stop Play, also when it failed afterwards. */
export const withPlayStoppedNote = (
  studio: Pick<StudioLink, 'takePlayStoppedNote'>,
  result: StudioResult,
): StudioResult => {
  const note = studio.takePlayStoppedNote()
  return result.ok ? { ...result, text: result.text + note } : { ...result, error: result.error + note }
}

/** Runs Luau that changes the saved place. */
export const changeSavedPlace = (
  studio: Pick<StudioLink, 'call' | 'getStudioState' | 'ensureEditMode'>,
  code: string,
  stopped?: AbortSignal,
): Promise<StudioResult> =>
  inSavedPlace(studio, () => studio.call('execute_luau', { code, datamodel_type: 'Edit' }, { stopped }), stopped)
