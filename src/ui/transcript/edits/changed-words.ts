import { diffWordsWithSpace } from 'diff'
import type { CodeToken } from '../message/highlight.ts'

/** From the first letter to the one behind the last. */
export type Span = [start: number, end: number]

/** Two lines with more differences than this have little to do with each other, and take long to compare. */
const MOST_DIFFERENCES = 60

/** What is only in the old line, and what is only in the new one. Lines without a common word are not compared. */
function compareLines(oldLine: string, newLine: string): [Span[], Span[]] {
  const parts = diffWordsWithSpace(oldLine, newLine, { maxEditLength: MOST_DIFFERENCES }) ?? []
  if (!parts.some(({ added, removed, value }) => !added && !removed && /\w/.test(value))) return [[], []]
  const [removedSpans, addedSpans]: [Span[], Span[]] = [[], []]
  let [oldEnd, newEnd] = [0, 0]
  for (const { added, removed, value } of parts) {
    if (!added) oldEnd += value.length
    if (!removed) newEnd += value.length
    if (removed) removedSpans.push([oldEnd - value.length, oldEnd])
    if (added) addedSpans.push([newEnd - value.length, newEnd])
  }
  return [removedSpans, addedSpans]
}

/**
 * For each line, the words that changed in it. In a block of changes the first removed line is compared with the first
 * new one, and so on.
 */
export function changedWords(lines: readonly { kind: string; text: string }[]): Span[][] {
  const words: Span[][] = lines.map(() => [])
  for (let start = 0; start < lines.length; start++) {
    let added = start
    while (lines[added]?.kind === 'del') added++
    for (let [i, j] = [start, added]; i < added && lines[j]?.kind === 'add'; i++, j++) {
      ;[words[i], words[j]] = compareLines(lines[i]?.text ?? '', lines[j]?.text ?? '')
    }
    start = Math.max(start, added - 1)
  }
  return words
}

/** Cuts a line's coloured stretches where a changed word begins or ends. */
export function markChanges(tokens: readonly CodeToken[], spans: readonly Span[]): CodeToken[] {
  if (spans.length === 0) return [...tokens]
  const cuts = spans.flat()
  let at = 0
  return tokens.flatMap((token) => {
    const [start, end] = [at, at + token.text.length]
    at = end
    const edges = [start, ...cuts.filter((cut) => cut > start && cut < end), end]
    return edges.slice(1).map((edge, i) => {
      const from = edges[i] ?? start
      const isChanged = spans.some(([first, last]) => first <= from && edge <= last)
      return { ...token, text: token.text.slice(from - start, edge - start), isChanged }
    })
  })
}
