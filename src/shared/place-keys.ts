/** A place has no id of its own until it is published, so until then its key names its Studio window. */
export const STUDIO_KEY_PREFIX = 'studio:'
export const PLACE_KEY_PREFIX = 'place:'

export const isPlaceKey = (key: string): boolean =>
  key.startsWith(PLACE_KEY_PREFIX) || key.startsWith(STUDIO_KEY_PREFIX)
