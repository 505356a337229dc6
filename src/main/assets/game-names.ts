/** What a link, a name or a phrase means when somebody asks for a published game. */

import { oneLine } from '../../shared/text.ts'
import { ROBLOX_DOMAIN } from './roblox-web.ts'

export const GAME_CHARTS = {
  trending: { sortId: 'top-trending', label: 'Top Trending' },
  playing: { sortId: 'top-playing-now', label: 'Top Playing Now' },
  up_and_coming: { sortId: 'up-and-coming', label: 'Up and Coming' },
  revisited: { sortId: 'top-revisited', label: 'Top Revisited' },
}

export type GameChart = keyof typeof GAME_CHARTS

/** The first row whose patterns all match names the chart. */
const CHART_ALIASES: [GameChart, ...RegExp[]][] = [
  ['trending', /^(?:(?:top )?trending(?: games?)?|charts?)$/],
  ['playing', /^(?:(?:top )?playing(?: now)?|(?:most )?popular)(?: games?)?$/],
  ['up_and_coming', /^(?:up ?and ?coming(?: games?)?|rising)$/],
  ['revisited', /^(?:top )?revisited(?: games?)?$/],
  ['trending', /\btrending\b/, /\b(?:concept|ideas?|copy|hot|popular|games?|charts?|inspir\w*)\b/],
  ['playing', /\b(?:popular|top playing)\b/, /\b(?:concept|ideas?|copy|games?|inspir\w*)\b/],
  ['up_and_coming', /\bup ?and ?coming\b/],
]

export function resolveChartAlias(text: string): GameChart | undefined {
  const phrase = oneLine(text.toLowerCase().replace(/[_-]+/g, ' '))
  return CHART_ALIASES.find(([, ...patterns]) => patterns.every((pattern) => pattern.test(phrase)))?.[0]
}

/** The place id in the address of a game's page, or the bare id. */
export function parseRobloxGameUrl(text: string): number | undefined {
  const given = text.trim()
  if (/^\d{1,15}$/.test(given)) return Number(given) || undefined
  if (!URL.canParse(given)) return undefined
  const { hostname, pathname } = new URL(given)
  if (hostname.replace(/^(?:www|web)\./, '') !== ROBLOX_DOMAIN) return undefined
  return Number(pathname.match(/\/games\/(\d{1,15})(?:\/|$)/i)?.[1]) || undefined
}

const squash = (text: string) => oneLine(text.toLowerCase())

const normalizeGameName = (name: string) => squash(name).replace(/^[^\p{L}\p{N}]+/u, '')

/** Names carry emoji and tags such as "[UPDATE]". */
const stripDecorName = (name: string) =>
  oneLine(
    squash(name)
      .replace(/\[[^\]]*\]/g, ' ')
      .replace(/[^\p{L}\p{N}\s]+/gu, ' '),
  )

/** A short word is found in too many names to count unless it is the whole name. */
function nameMatchesQuery(name: string, query: string): boolean {
  const plain = stripDecorName(name)
  if (!plain) return false
  return plain === query || ((query.includes(' ') || query.length >= 8) && plain.includes(query))
}

/** Roblox's search answers with popular games when nothing fits. */
export function hitsRelatedToQuery(text: string, hits: { name: string }[]): boolean {
  const query = squash(text)
  return hits.some(
    ({ name }) => query.length < 2 || normalizeGameName(name).includes(query) || name.toLowerCase().includes(query),
  )
}

/** The one hit that is plainly meant, if there is one. */
export function autoPick<Hit extends { name: string }>(text: string, hits: Hit[]): Hit | undefined {
  const query = squash(text)
  if (hits.length === 1) return hits[0]
  if (query.length < 2) return undefined
  const matches = hits.filter(({ name }) => nameMatchesQuery(name, query))
  return matches.length === 1 || matches[0] === hits[0] ? matches[0] : undefined
}
