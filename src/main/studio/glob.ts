import { belowGame, CONTENT_SERVICES } from './luau.ts'

const escaped = (character: string) => character.replace(/[\\^$.*+?()[\]{}|/-]/, '\\$&')

// "Workspace/**/*Tree" and "Workspace.**.*Tree" are one pattern: both "/" and "." part the names of a path.
const withSlashes = (pattern: string) => pattern.replaceAll('.', '/').replace(/^game\//i, '')

function globPatternToRegExp(pattern: string): RegExp {
  // Several "**" in a row say no more than one, but a path that does not match would be tried in every possible way.
  const source = withSlashes(pattern).replace(/(?:\*\*\/?)+\*?|./gs, (piece) => {
    if (piece.startsWith('**')) return '.*'
    if (piece === '*') return '[^.]*'
    if (piece === '?') return '[^.]'
    return piece === '/' ? '\\.' : escaped(piece)
  })
  return new RegExp(`^${source}$`, 'is')
}

export const pathMatchesGlob = (path: string, pattern: string): boolean =>
  globPatternToRegExp(pattern).test(belowGame(path).replaceAll('/', '.'))

interface GlobSearch {
  /** The service that holds every match. */
  service?: string
  /** Where to look again in a place that is too big for one look; nothing when the pattern does not say. */
  closer?: { path?: string; keywords?: string }
}

/** How Studio's search finds the instances that may match. */
export function globSearch(pattern: string): GlobSearch {
  const names = withSlashes(pattern).split('/')
  const firstWild = names.findIndex((name) => /[*?]/.test(name))
  // The last name is what is looked for.
  const [first, ...below] = names.slice(0, firstWild < 0 ? Math.max(names.length - 1, 1) : firstWild)
  // Patterns know no letter case, Studio's paths do.
  const service = CONTENT_SERVICES.find((known) => known.toLowerCase() === first?.toLowerCase()) || first || undefined
  const [keywords] = (names.at(-1) ?? '').split(/[*?]/).sort((one, other) => other.length - one.length)
  if (below.length === 0 && !keywords) return { service }
  const path = service && [service, ...below].join('.')
  return { service, closer: { ...(path && { path }), ...(keywords && { keywords }) } }
}
