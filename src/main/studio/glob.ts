const escaped = (character: string) => character.replace(/[\\^$.*+?()[\]{}|/-]/, '\\$&')

// "Workspace/**/*Tree" and "Workspace.**.*Tree" are one pattern: both "/" and "." part the names of a path.
export function globPatternToRegExp(pattern: string): RegExp {
  const source = pattern
    .replace(/^game\./i, '')
    .replaceAll('.', '/')
    .replace(/\*\*\/?|./gs, (piece) => {
      if (piece.startsWith('**')) return '.*'
      if (piece === '*') return '[^.]*'
      if (piece === '?') return '[^.]'
      return piece === '/' ? '\\.' : escaped(piece)
    })
  return new RegExp(`^${source}$`, 'is')
}

export const pathMatchesGlob = (path: string, pattern: string): boolean =>
  globPatternToRegExp(pattern).test(path.replace(/^game\./i, '').replaceAll('/', '.'))
