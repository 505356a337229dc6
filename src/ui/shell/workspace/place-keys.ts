import { NO_PLACE_NAME, PLACE_LABEL_SEP } from '../names.ts'

/** A place goes by its Studio window until it is published: then Roblox gives it an id of its own. */
const WINDOW_KEY = 'studio:'
const PUBLISHED_KEY = 'place:'

export const isPlaceKey = (key: string): boolean => key.startsWith(PUBLISHED_KEY) || key.startsWith(WINDOW_KEY)

interface KnownPlace {
  key: string | null
  name: string
}

/** The place that was open before is a different one, unless it has the same key or was published just now. */
export const isSamePlace = (key: string, studioWindowId: string, previousKey: string | null): boolean =>
  previousKey === key || (previousKey === WINDOW_KEY + studioWindowId && key.startsWith(PUBLISHED_KEY))

/** Every name under which this same place may have notes and a project from before. */
export function earlierPlaceKeys(key: string, studioWindowId: string, previous: KnownPlace): string[] {
  const windowKey = studioWindowId && WINDOW_KEY + studioWindowId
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
