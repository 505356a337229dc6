import { clamp } from '../../../shared/numbers.ts'

export interface Match {
  start: number
  end: number
}

/** Every place of the words in the text, whatever their capitals. Places never overlap. */
export function findMatchesInText(text: string, query: string): Match[] {
  const [where, wanted] = [text.toLowerCase(), query.toLowerCase()]
  // Some letters become two in lower case; the places would then no longer be those of the text on screen.
  if (!wanted || where.length !== text.length || wanted.length !== query.length) return []
  const matches: Match[] = []
  for (let start = where.indexOf(wanted); start !== -1; start = where.indexOf(wanted, start + wanted.length)) {
    matches.push({ start, end: start + wanted.length })
  }
  return matches
}

/** The same place in a list that has become longer or shorter; -1 in an empty one. */
export const clampIndex = (current: number, total: number): number => (total <= 0 ? -1 : clamp(current, 0, total - 1))

/** The next place (1) or the one before (-1), round and round. */
export function stepIndex(current: number, total: number, direction: 1 | -1): number {
  if (total <= 0) return -1
  if (current < 0) return direction === 1 ? 0 : total - 1
  return (current + direction + total) % total
}
