/** What stands for the place while Studio has none open. */
export const NO_PLACE_NAME = 'No place'
const PLACE_NAME_MAX = 32
/** Separates an experience's name from its place's name. */
export const PLACE_LABEL_SEP = ' › '

export function profileInitials(name?: string | null, email?: string | null): string {
  const source = (name ?? email ?? '').trim()
  if (!source) return '?'
  const [first = source, second] = source.split(/[\s@._-]+/).filter(Boolean)
  return [first, second]
    .map((word) => [...(word ?? '')][0] ?? '')
    .join('')
    .toUpperCase()
}

/** The name to greet somebody with. */
export function firstNameOf(
  displayName?: string | null,
  email?: string | null,
  username?: string | null,
): string | undefined {
  return (
    displayName?.trim().split(/\s+/)[0] ||
    username?.trim().replace(/^@/, '') ||
    email?.split('@')[0]?.trim() ||
    undefined
  )
}

export function dayPeriod(now: Date): 'morning' | 'afternoon' | 'evening' {
  const hour = now.getHours()
  return hour < 12 ? 'morning' : hour < 17 ? 'afternoon' : 'evening'
}

export function shortPlaceName(name: string): string {
  const tidy = name.trim().replace(/\s+/g, ' ')
  return tidy.length > PLACE_NAME_MAX ? `${tidy.slice(0, PLACE_NAME_MAX - 1).trimEnd()}…` : tidy
}

export function hasUsablePlaceName(projectName: string): boolean {
  const name = projectName.trim()
  return name !== '' && name !== NO_PLACE_NAME
}

/** The experience's own name, without its place. */
export const placeNameForWelcome = (fullLabel: string): string =>
  (fullLabel.trim().split(PLACE_LABEL_SEP)[0] ?? '').trimEnd()
