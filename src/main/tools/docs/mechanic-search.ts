import { MECHANICS, type MechanicEntry } from './mechanic-catalogue.ts'

export type MechanicSearchHit = Pick<MechanicEntry, 'id' | 'title' | 'summary'> & { score: number }

const STOPWORDS = new Set(
  `a an and are as at be by can do for from game how i in into is it my of on or player players should so that the
  their to want when with make add create build need system roblox`.split(/\s+/),
)

const POINTS = { title: 3, keyword: 3, summary: 1, phrase: 4 }
const MIN_STEM_LENGTH = 3

const tokens = (text: string) =>
  (text.toLowerCase().match(/[a-z0-9]{2,}/g) ?? []).filter((word) => !STOPWORDS.has(word))

function stem(token: string): string {
  const shortened = token.replace(/(?:ing|ed|es|s)$/, '')
  return shortened.length >= MIN_STEM_LENGTH ? shortened : token
}

const stemsOf = (text: string) => tokens(text).map(stem)

function scoreOf({ title, summary, keywords }: MechanicEntry, query: string): number {
  const queryStems = stemsOf(query)
  const matchesIn = (text: string) => {
    const stems = new Set(stemsOf(text))
    return queryStems.filter((queryStem) => stems.has(queryStem)).length
  }
  const phrases = keywords.filter((keyword) => keyword.includes(' ') && query.toLowerCase().includes(keyword))
  return (
    matchesIn(title) * POINTS.title +
    matchesIn(keywords.join(' ')) * POINTS.keyword +
    matchesIn(summary) * POINTS.summary +
    phrases.length * POINTS.phrase
  )
}

/** The mechanics that fit a description, best first. */
export function searchMechanics(query: string, limit = 5): MechanicSearchHit[] {
  return MECHANICS.map((entry) => ({
    id: entry.id,
    title: entry.title,
    summary: entry.summary,
    score: scoreOf(entry, query),
  }))
    .filter(({ score }) => score > 0)
    .sort((one, other) => other.score - one.score)
    .slice(0, limit)
}
