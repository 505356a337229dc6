import { diffLines } from 'diff'

/** A line of the new text, or of the old one where it goes away; "gap" stands for unchanged lines that are left out. */
export type ReviewDiffRow =
  { kind: 'add' | 'del' | 'same'; lineNo: number; text: string } | { kind: 'gap'; count: number }

/** How many unchanged lines are shown around a change. */
const CONTEXT = 3
/** A text this short is shown whole. */
const SHOWN_WHOLE = 2 * CONTEXT + 4

/** A lone carriage return ends a comment in Luau: what stands behind it runs, and gets a line of its own. */
export const linesOf = (text: string) => text.split(/\r\n?|\n/)

function allRows(oldSource: string, newSource: string) {
  let [oldNo, newNo] = [0, 0]
  return diffLines(oldSource, newSource).flatMap(({ added, removed, value }) =>
    linesOf(value.replace(/\r?\n$/, '')).map((text) => {
      if (!added) oldNo++
      if (!removed) newNo++
      const kind = added ? 'add' : removed ? 'del' : 'same'
      return { kind, lineNo: removed ? oldNo : newNo, text } as const
    }),
  )
}

/** What a change makes of a script: its changed lines with a few around them. */
export function buildReviewDiffRows(oldSource: string, newSource: string): ReviewDiffRow[] {
  const rows = allRows(oldSource, newSource)
  if (!oldSource.trim()) return rows.map((row) => (row.kind === 'same' ? { ...row, kind: 'add' } : row))
  if (rows.length <= SHOWN_WHOLE) return rows

  const isNearChange = rows.map(() => false)
  rows.forEach(({ kind }, i) => {
    if (kind !== 'same') isNearChange.fill(true, Math.max(0, i - CONTEXT), i + CONTEXT + 1)
  })
  const shown: ReviewDiffRow[] = []
  rows.forEach((row, i) => {
    const last = shown.at(-1)
    if (isNearChange[i]) shown.push(row)
    else if (last?.kind === 'gap') last.count++
    else shown.push({ kind: 'gap', count: 1 })
  })
  return shown
}

/** Rows for code without changes. */
export const plainRows = (code: string): ReviewDiffRow[] =>
  linesOf(code).map((text, i) => ({ kind: 'same', lineNo: i + 1, text }))
