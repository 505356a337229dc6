import { belowGame, CONTENT_SERVICES } from './luau.ts'

const escaped = (character: string) => character.replace(/[\\^$.*+?()[\]{}|/-]/, '\\$&')

// "Workspace/**/*Tree" and "Workspace.**.*Tree" are one pattern: both "/" and "." part the names of a path.
export function globPatternToRegExp(pattern: string): RegExp {
  const source = pattern
    .replaceAll('.', '/')
    .replace(/^game\//i, '')
    .replace(/\*\*\/?|./gs, (piece) => {
      if (piece.startsWith('**')) return '.*'
      if (piece === '*') return '[^.]*'
      if (piece === '?') return '[^.]'
      return piece === '/' ? '\\.' : escaped(piece)
    })
  return new RegExp(`^${source}$`, 'is')
}

export const pathMatchesGlob = (path: string, pattern: string): boolean =>
  globPatternToRegExp(pattern).test(belowGame(path).replaceAll('/', '.'))

/** Where to look for matches: in a whole service, or below the deepest instance that the pattern names. */
export function globRoots(pattern: string): { service?: string; deepest?: string } {
  const names = pattern
    .replaceAll('.', '/')
    .replace(/^game\//i, '')
    .split('/')
  const firstWild = names.findIndex((name) => /[*?]/.test(name))
  const [first, ...named] = firstWild < 0 ? names : names.slice(0, firstWild)
  if (!first) return {}
  // Patterns know no letter case, Studio's paths do.
  const service = CONTENT_SERVICES.find((known) => known.toLowerCase() === first.toLowerCase()) ?? first
  // The last name is what is looked for.
  const below = named.slice(0, names.length - 2)
  return { service, ...(below.length > 0 && { deepest: [service, ...below].join('.') }) }
}
