import type { GameTreeNode } from './game-tree.ts'
import { belowGame, CONTENT_SERVICES } from './paths.ts'

// "Workspace/**/*Tree" and "Workspace.**.*Tree" are one pattern: both "/" and "." part the names of a path.
const withSlashes = (pattern: string) => pattern.replaceAll('.', '/').replace(/^game\//i, '')

/** Letters, "/", "?", "*", and "**" with all that it swallows. */
const PIECE = /(?:\*\*\/?)+\*?|./gs

/** Follows the whole pattern at once: a regular expression would try every way to share the path among the stars. */
export function pathMatchesGlob(path: string, pattern: string): boolean {
  const text = belowGame(path).replaceAll('/', '.').toLowerCase()
  /** Where in the text the pattern may end, as far as it was followed. */
  let ends = new Set([0])
  for (const piece of withSlashes(pattern).toLowerCase().match(PIECE) ?? []) {
    const next = new Set<number>()
    for (const end of ends) {
      if (piece.startsWith('*')) {
        // From a position that is known already, the star was followed before.
        for (let at = end; at <= text.length && !next.has(at); at += 1) {
          next.add(at)
          if (piece === '*' && text[at] === '.') break
        }
      } else if (
        end < text.length &&
        (piece === '?' ? text[end] !== '.' : text[end] === (piece === '/' ? '.' : piece))
      ) {
        next.add(end + 1)
      }
    }
    if (next.size === 0) return false
    ends = next
  }
  return ends.has(text.length)
}

/**
 * Names may hold dots themselves, as "Cube.001" does after an import, and "Cube*" means it too. The result replaces them,
 * so that only dots between the names are left.
 */
export function undottedPaths(nodes: GameTreeNode[]): (path: string) => string {
  const names = new Map(nodes.map(({ fullPath, name }) => [fullPath, name]))
  const undotted = (path: string): string => {
    const name = names.get(path)
    if (!name || !path.endsWith(`.${name}`)) return path
    return `${undotted(path.slice(0, -name.length - 1))}.${name.replace(/[./]/g, '_')}`
  }
  return undotted
}

interface GlobSearch {
  /** The service that holds every match. */
  service?: string
  /** Where to look again in a place that is too big for one look; undefined when the pattern does not say. */
  closer?: { path?: string; keywords?: string }
}

/** How Studio's search finds the instances that may match. */
export function globSearch(pattern: string): GlobSearch {
  const names = withSlashes(pattern).split('/')
  const firstWild = names.findIndex((name) => /[*?]/.test(name))
  // Without a wildcard the last name is the wanted instance: only the names before it say where to search.
  const [first, ...below] = names.slice(0, firstWild < 0 ? Math.max(names.length - 1, 1) : firstWild)
  // Patterns know no letter case, Studio's paths do.
  const service = CONTENT_SERVICES.find((known) => known.toLowerCase() === first?.toLowerCase()) || first || undefined
  const [keywords] = (names.at(-1) ?? '').split(/[*?]/).sort((one, other) => other.length - one.length)
  if (below.length === 0 && !keywords) return { service }
  const path = service && [service, ...below].join('.')
  return { service, closer: { ...(path && { path }), ...(keywords && { keywords }) } }
}
