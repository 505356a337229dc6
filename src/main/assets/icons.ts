/*
 * Finds icons in the pack for a plain-word query and answers with lines that hold a ready image
 * id. The search is pure: it scores the rows, ranks them and keeps one icon per subject. The
 * finder then asks Studio for the textures of decals it has not met before and joins them to the
 * hits. Its cache lives as long as the finder, so one finder should serve many queries.
 */
import { type Outcome, refuse } from '../../shared/outcome.ts'
import type { StudioLink } from '../studio/client.ts'
import { type IconPackRow, packRows } from './icon-pack.ts'
import { resolveImageIds } from './image-ids.ts'
import { sum, termScore, termsOf, wordsOf } from './search-words.ts'

interface IconHit {
  id: string
  name: string
  decalId: string
  score: number
}

const DEFAULT_LIMIT = 8

/**
 * Keys must be single lower-case words, since the query is split before the lookup. A value may be
 * several words, and each of them must then match: "cart" needs both "shopping" and "cart".
 */
const SYNONYMS = new Map([
  ['money', 'cash'],
  ['gold', 'golden'],
  ['gem', 'diamond'],
  ['health', 'heart'],
  ['hp', 'heart'],
  ['cog', 'settings'],
  ['gear', 'settings'],
  ['cart', 'shopping cart'],
  ['bag', 'shopping bag'],
  ['search', 'magnifying glass'],
  ['x', 'close'],
])

/** Ids are ordered with "_" first, then "/", the digits and the letters. */
const sortKey = (id: string) => id.replaceAll('_', ' ')

/**
 * Equal scores fall back to the id, so the result does not depend on the order of the rows.
 */
const byRank = (a: IconHit, b: IconHit) => b.score - a.score || (sortKey(a.id) < sortKey(b.id) ? -1 : 1)

/** The best icon of each subject that has every word of the query, best first. */
export function searchIcons(query: string, limit = DEFAULT_LIMIT, rows: readonly IconPackRow[] = packRows): IconHit[] {
  const terms = termsOf(query, SYNONYMS)
  if (terms.length === 0) return []
  const hits = rows.flatMap(([id, name, decalId]) => {
    const [category, subject, variant = ''] = id.split('/')
    const words = wordsOf(`${category} ${subject} ${name}`)
    const scores = terms.map((term) => termScore(term, words))
    // One term without a match drops the icon, however well the others fit.
    if (scores.includes(0)) return []
    // Word scores are whole numbers and the bonus stays below 1, so it only settles ties: for
    // "cat", cat_1st gets 3.75, cat_black 3.5 and cat_1st_outline 3.
    const bonus = (id.includes('outline') ? 0 : 0.5) + (/(?:^|_)1st$/.test(variant) ? 0.25 : 0)
    return { id, name, decalId, score: sum(scores) + bonus }
  })

  const bySubject = new Map<string, IconHit>()
  // The hits are already in rank order, so the first of a subject is its best, and the map keeps
  // that order for the slice.
  for (const hit of hits.sort(byRank)) {
    const subject = hit.id.slice(0, hit.id.lastIndexOf('/'))
    if (!bySubject.has(subject)) bySubject.set(subject, hit)
  }
  return [...bySubject.values()].slice(0, limit)
}

export function createIconFinder() {
  /** A decal's texture never changes. */
  const imageIdCache = new Map<string, string>()

  return async function findIcons(
    studio: StudioLink,
    query: string,
    limit?: number,
  ): Promise<Outcome<{ text: string }>> {
    const hits = searchIcons(query, limit)
    if (hits.length === 0) {
      const text = `NO MATCH for "${query}" in the Orvane icon pack. Do not draw a glyph. Try one other plain word, then one search_asset for a Creator Store image or leave a clearly named placeholder ImageLabel.`
      // No match is still a success, so the advice arrives as an answer and not as an error.
      return { ok: true, text }
    }

    const unknown = hits.map(({ decalId }) => decalId).filter((decalId) => !imageIdCache.has(decalId))
    if (unknown.length > 0) {
      const resolved = await resolveImageIds(studio, unknown)
      if (!resolved.ok) return refuse(`Could not resolve icon image ids: ${resolved.error}`)
      // Only resolved ids are kept, so a decal that did not load is asked for again next time. The
      // keys are bare digits, as the pack's decal ids must be.
      for (const [decalId, texture] of resolved.map) imageIdCache.set(decalId, texture)
    }

    const lines = hits
      .filter(({ decalId }) => imageIdCache.has(decalId))
      .map(({ id, name, decalId }) => `${id} | ${name} | ${imageIdCache.get(decalId)}`)
    if (lines.length === 0) {
      return refuse(
        'Icons matched but their image ids could not be resolved (Studio must be open in Edit mode, and the pack uploaded as public).',
      )
    }
    return {
      ok: true,
      text: `${lines.join('\n')}\n\nUse the last column directly as ImageLabel.Image / ImageButton.Image.`,
    }
  }
}
