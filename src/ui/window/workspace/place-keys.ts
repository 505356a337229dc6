import { PLACE_KEY_PREFIX, STUDIO_KEY_PREFIX } from '../../../shared/place-keys.ts'
import { NO_PLACE_NAME, PLACE_LABEL_SEP } from '../../base/names.ts'

interface KnownPlace {
  key: string | null
  name: string
}

/** Whether the place is the one that was open before: it has the same key, or was published just now. */
export const isSamePlace = (key: string, studioWindowId: string, previousKey: string | null): boolean =>
  previousKey === key || (previousKey === STUDIO_KEY_PREFIX + studioWindowId && key.startsWith(PLACE_KEY_PREFIX))

/** Every name under which this same place may have notes and a project from before. */
export function earlierPlaceKeys(key: string, studioWindowId: string, previous: KnownPlace): string[] {
  const windowKey = studioWindowId && STUDIO_KEY_PREFIX + studioWindowId
  const isSame = isSamePlace(key, studioWindowId, previous.key)
  const previousName = previous.name === NO_PLACE_NAME ? '' : previous.name
  const [experience = '', place] = previousName.split(PLACE_LABEL_SEP)
  return [
    isSame && previous.key,
    studioWindowId,
    windowKey,
    isSame && previousName,
    isSame && place !== undefined && experience,
  ].filter((name): name is string => Boolean(name) && name !== key)
}
