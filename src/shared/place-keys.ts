/** A place goes by its Studio window until it is published: then Roblox gives it an id of its own. */
export const STUDIO_KEY_PREFIX = 'studio:'
export const PLACE_KEY_PREFIX = 'place:'

export const isPlaceKey = (key: string): boolean =>
  key.startsWith(PLACE_KEY_PREFIX) || key.startsWith(STUDIO_KEY_PREFIX)
