/** What the finders of icons, surfaces and looks compare: lower-case words of letters and digits. */

const norm = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()

export const wordsOf = (text: string): string[] => norm(text).split(' ').filter(Boolean)

/** A word with a synonym is searched only through that synonym. */
export const termsOf = (query: string, synonyms: ReadonlyMap<string, string>): string[] =>
  wordsOf(query).flatMap((word) => wordsOf(synonyms.get(word) ?? word))

/** 3 for a whole word, 1 for a part of one, else 0. */
export function termScore(term: string, words: string[]): number {
  if (words.includes(term)) return 3
  return words.some((word) => word.includes(term)) ? 1 : 0
}

export const sum = (scores: number[]): number => scores.reduce((total, score) => total + score, 0)
