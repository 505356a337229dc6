import type { Outcome } from '../../../shared/outcome.ts'
import { sourceLinesFromListing } from './script-listing.ts'

/** One line that Studio's search in all scripts found. */
export interface GrepHit {
  path: string
  /** As Studio counts them: without the blank ones. */
  line: number
  text: string
}

/** How the search reaches Studio. */
export interface GrepStudio {
  grep(query: string): Promise<Outcome<{ text: string }>>
  /** Undefined when the script cannot be read. */
  readWhole(path: string): Promise<string | undefined>
}

const HIT = /^(Path: *(.+?) ?\| *Line: *)(\d+)( *\| ?(.*))$/s
const PATTERN_CHARS = /[().%+\-*?[\]^$]/g

const MAX_ALTERNATIVES = 6
/** Studio returns no more. */
const MAX_HITS = 50
const MAX_SCRIPTS_TO_REMAP = 12

const PLAIN_TEXT_NOTE =
  'No matches for that as a Luau pattern (characters like ( ) . % - are pattern syntax), so it was searched as plain text instead:\n'
const MORE_HITS_NOTE = `\n\nOnly ${MAX_HITS} matches are shown, and there may be more. Search for something more specific.`

export const parseGrepHits = (reply: string): GrepHit[] =>
  reply.split('\n').flatMap((line) => {
    const [, , path, number, , text = ''] = line.match(HIT) ?? []
    return path ? { path, line: Number(number), text } : []
  })

const hasHits = (reply: string) => reply.split('\n').some((line) => HIT.test(line))

const escapeLuauPattern = (query: string) => query.replace(PATTERN_CHARS, '%$&')

/** The line of the script that a hit means. */
export function realLineFor({ line, text }: GrepHit, source: string[]): number {
  const filled = source.flatMap((content, index) => (content.trim() ? index + 1 : []))
  const byPosition = filled[line - 1]
  const wanted = text.trim()
  const alike = wanted ? source.flatMap((content, index) => (content.trim() === wanted ? index + 1 : [])) : []
  const near = byPosition ?? line
  const [first = near, ...others] = alike
  return others.reduce((best, other) => (Math.abs(other - near) < Math.abs(best - near) ? other : best), first)
}

/** The same reply with the line numbers of the scripts whose source is at hand put right. */
const remapGrepText = (reply: string, sources: Map<string, string[]>): string =>
  reply
    .split('\n')
    .map((line) =>
      line.replace(HIT, (hit, label, path, number, rest, text) => {
        const source = sources.get(path)
        return source ? label + realLineFor({ path, line: Number(number), text }, source) + rest : hit
      }),
    )
    .join('\n')

/** A reply, with notes on how the query was read. */
interface Found {
  text: string
  note?: string
}

/** The query as the Luau pattern that it may be, else as plain text. */
async function grepPatternOrText(query: string, studio: GrepStudio): Promise<Outcome<Found>> {
  const asPattern = await studio.grep(query)
  // Studio reads "open(" as a broken pattern and fails, and for "Value +=" it finds only "Value =".
  const isWorthRetry = asPattern.ok
    ? !parseGrepHits(asPattern.text).some(({ text }) => text.includes(query))
    : /\b(?:pattern|capture)\b/i.test(asPattern.error)
  const plainQuery = escapeLuauPattern(query)
  if (!isWorthRetry || plainQuery === query) return asPattern
  const asText = await studio.grep(plainQuery)
  if (!asText.ok || !hasHits(asText.text)) return asPattern.ok ? asPattern : asText
  return asPattern.ok && hasHits(asPattern.text) ? asText : { ...asText, note: PLAIN_TEXT_NOTE }
}

/** Luau patterns have no "or", but models write it. Each alternative is searched for by itself. */
async function grepAlternatives(query: string, studio: GrepStudio): Promise<Found | undefined> {
  const wanted = new Set(query.split('|').flatMap((alternative) => alternative.trim() || []))
  const alternatives = [...wanted].slice(0, MAX_ALTERNATIVES)
  if (alternatives.length < 2) return undefined
  const found: string[][] = []
  for (const alternative of alternatives) {
    const reply = await studio.grep(escapeLuauPattern(alternative))
    found.push(reply.ok ? reply.text.split('\n').filter((line) => HIT.test(line)) : [])
  }
  const hits = [...new Set(found.flat())]
  if (hits.length === 0) return undefined
  // A very common alternative would hide all others.
  const inTurn = new Set(hits.flatMap((_, index) => found.flatMap((lines) => lines[index] ?? [])))
  const shown = [...inTurn].slice(0, MAX_HITS)
  return {
    text: hits.filter((line) => shown.includes(line)).join('\n'),
    note: `Luau patterns have no "|" alternation, so each alternative was searched on its own (${alternatives.join(' / ')}):\n`,
  }
}

/** Searches all scripts for what the model most likely meant, and names the lines as script_read counts them. */
export async function correctedScriptGrep(query: string, studio: GrepStudio): Promise<Outcome<{ text: string }>> {
  const first = await grepPatternOrText(query, studio)
  if (!first.ok) return first
  const others = !hasHits(first.text) && (await grepAlternatives(query, studio))
  const { text, note = '' } = others || first

  const hits = parseGrepHits(text)
  const paths = [...new Set(hits.map(({ path }) => path))].slice(0, MAX_SCRIPTS_TO_REMAP)
  const sources = new Map<string, string[]>()
  await Promise.all(
    paths.map(async (path) => {
      const listing = await studio.readWhole(path)
      if (listing !== undefined) sources.set(path, sourceLinesFromListing(listing))
    }),
  )
  return { ok: true, text: note + remapGrepText(text, sources) + (hits.length < MAX_HITS ? '' : MORE_HITS_NOTE) }
}
