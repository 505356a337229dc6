/** Both names stand for "no key". */
const IGNORED_KEYS = new Set(['Unknown', 'None'])

/** The keys that a Luau source mentions, in the order of their first mention. */
const keyCodesIn = (source: string) => new Set(source.match(/(?<=Enum\.KeyCode\.)[A-Za-z0-9]+/g))

/** The keys that an edit brings into a script. */
export function newKeyCodes(oldSource: string, newSource: string, max = 3): string[] {
  const known = keyCodesIn(oldSource)
  return [...keyCodesIn(newSource)].filter((key) => !known.has(key) && !IGNORED_KEYS.has(key)).slice(0, max)
}
