/*
 * An edit's diff as text: sections parted by an empty line, each a header "--- " with the script's path and a note,
 * then its lines: removed ones after "- ", added ones after "+ ", others after two blanks.
 */

export const isDiffHeader = (line: string) => line.startsWith('---')

/** A short acknowledgement of an edit, which holds its counts but no diff. */
export const isCompactEditAck = (text: string): boolean => /^(?:Applied|Created) .+\(\+\d+\/-\d+/s.test(text.trim())

/** Only line breaks are cut off at the ends: the blanks there are the indentation of a line, or an empty line. */
export const stripDiffFileHeaders = (diff: string): string =>
  diff
    .split('\n')
    .filter((line) => !isDiffHeader(line))
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .replace(/^\n+|\n+$/g, '')

/** The diff's first changes, with one line before them. */
export function editDiffPeek(diff: string, maxLines = 6): string {
  if (!diff.trim()) return ''
  const lines = diff.split('\n').filter((line) => !isDiffHeader(line))
  const start = Math.max(0, lines.findIndex(lineKind) - 1)
  return lines.slice(start, start + maxLines).join('\n')
}

export function countDiffSigns(diff: string): { added: number; removed: number } {
  const lines = diff.split('\n').filter((line) => !isDiffHeader(line))
  const count = (sign: string) => lines.filter((line) => line.startsWith(sign)).length
  return { added: count('+'), removed: count('-') }
}

export type LineKind = 'add' | 'del'

/** Undefined for a header and for a line that did not change. */
export function lineKind(line: string): LineKind | undefined {
  if (isDiffHeader(line) || line.length < 2) return undefined
  if (line.startsWith('+')) return 'add'
  return line.startsWith('-') ? 'del' : undefined
}

export const stripDiffMarker = (line: string, kind?: LineKind): string =>
  kind ? line.replace(/^[+-] ?/, '') : line.replace(/^ {2}/, '')
