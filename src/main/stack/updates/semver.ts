interface Semver {
  major: number
  minor: number
  patch: number
  prerelease: string[]
}

const VERSION = /^(\d+)(?:\.(\d+))?(?:\.(\d+))?(?:-([0-9A-Za-z-]+(?:\.[0-9A-Za-z-]+)*))?(?:\+.+)?$/s

function parseSemver(text: unknown): Semver | null {
  const match = typeof text === 'string' ? VERSION.exec(text.trim()) : null
  if (!match) return null
  const [major = 0, minor = 0, patch = 0] = match.slice(1, 4).map((digits) => Number(digits ?? 0))
  if (![major, minor, patch].every(Number.isSafeInteger)) return null
  return { major, minor, patch, prerelease: match[4]?.split('.') ?? [] }
}

type Order = -1 | 0 | 1

const order = <Value extends number | string>(a: Value, b: Value): Order => (a < b ? -1 : a > b ? 1 : 0)

const isNumeric = (identifier: string) => /^(0|[1-9]\d*)$/.test(identifier)

function compareIdentifier(a: string, b: string): Order {
  if (isNumeric(a) && isNumeric(b)) return order(Number(a), Number(b))
  if (isNumeric(a) !== isNumeric(b)) return isNumeric(a) ? -1 : 1
  return order(a, b)
}

function comparePrerelease(a: readonly string[], b: readonly string[]): Order {
  if (a.length === 0 || b.length === 0) return order(b.length, a.length)
  for (const [index, identifier] of a.entries()) {
    const other = b[index]
    if (other === undefined) return 1
    const result = compareIdentifier(identifier, other)
    if (result !== 0) return result
  }
  return order(a.length, b.length)
}

/** Null when either is no version. */
export function compareSemver(a: unknown, b: unknown): Order | null {
  const [left, right] = [parseSemver(a), parseSemver(b)]
  if (!left || !right) return null
  return (
    order(left.major, right.major) ||
    order(left.minor, right.minor) ||
    order(left.patch, right.patch) ||
    comparePrerelease(left.prerelease, right.prerelease)
  )
}

export const satisfiesMinimum = (appVersion: unknown, minAppVersion: unknown): boolean =>
  (compareSemver(appVersion, minAppVersion) ?? -1) >= 0

export const isNewer = (version: unknown, than: unknown): boolean => compareSemver(version, than) === 1
