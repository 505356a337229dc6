/** The documentation site's lists of its pages, which are ranked here when the site's own search finds nothing. */

import type { Fetch } from '../../web.ts'
import { DOCS_ORIGIN, DOCS_ROOT, lastPathLabel, officialDocUrl } from './docs-urls.ts'
import { getDocs, MAX_HITS } from './docs-web.ts'

/** The pages of the engine's classes stand only in a list of their own. */
const LLMS_INDEX_URLS = [`${DOCS_ROOT}/llms.txt`, `${DOCS_ROOT}/reference/engine/llms.txt`]
const INDEX_TIMEOUT_MS = 15_000
const INDEX_TTL_MS = 6 * 3_600_000
const MAX_TOKENS = 8

/** A Markdown link and the rest of its line behind a colon. */
const LINK = /\[([^\]]+)\]\(([^)\s]+)\)(?::[ \t]*(.*))?/g

interface LlmsIndexEntry {
  title: string
  url: string
  summary: string
}

function parseLlmsIndex(text: string): LlmsIndexEntry[] {
  return [...text.matchAll(LINK)].flatMap(([, label = '', target = '', summary = '']) => {
    const title = label.trim()
    const url = officialDocUrl(target.startsWith('/docs/') ? DOCS_ORIGIN + target : target)?.href
    return title && url ? [{ title, url, summary: summary.trim() }] : []
  })
}

const tokenize = (query: string) => [...new Set(query.match(/[a-z0-9]{2,}/g))].slice(0, MAX_TOKENS)

/** `query` and its tokens are in lower case. */
function scoreIndexEntry(tokens: string[], query: string, entry: LlmsIndexEntry): number {
  const title = entry.title.toLowerCase()
  const url = entry.url.toLowerCase()
  const summary = entry.summary.toLowerCase()
  const leaf = lastPathLabel(url)
  if (title === query || leaf === query) return 1000

  let score = 0
  for (const token of tokens) {
    if (title === token || leaf === token) score += 80
    else if (title.includes(token)) score += 30
    else if (leaf.includes(token)) score += 20
    else if (url.includes(token)) score += 8
    else if (summary.includes(token)) score += 4
  }
  if (score === 0) return 0
  return score + (title.includes(query) ? 400 : 0) + (leaf.includes(query.replace(/\s/g, '')) ? 200 : 0)
}

export function createLlmsIndexSearch(fetch: Fetch, now: () => number) {
  const cache = new Map<string, { at: number; entries: LlmsIndexEntry[] }>()

  /** An old list is better than none while the site does not answer. */
  async function loadLlmsIndex(url: string): Promise<LlmsIndexEntry[]> {
    const at = now()
    const cached = cache.get(url)
    if (cached && at - cached.at < INDEX_TTL_MS) return cached.entries
    const reply = await getDocs(fetch, url, 'text/plain', INDEX_TIMEOUT_MS)
    if (!reply.ok) return cached?.entries ?? []
    const entries = parseLlmsIndex(reply.body)
    if (entries.length > 0) cache.set(url, { at, entries })
    return entries
  }

  async function loadPages(): Promise<LlmsIndexEntry[]> {
    const pages = new Map<string, LlmsIndexEntry>()
    for (const entry of (await Promise.all(LLMS_INDEX_URLS.map(loadLlmsIndex))).flat()) {
      if (!pages.has(entry.url)) pages.set(entry.url, entry)
    }
    return [...pages.values()]
  }

  return async function searchViaLlmsIndex(words: string): Promise<LlmsIndexEntry[]> {
    const query = words.toLowerCase()
    const tokens = tokenize(query)
    if (tokens.length === 0) return []
    return (await loadPages())
      .map((entry) => ({ entry, score: scoreIndexEntry(tokens, query, entry) }))
      .filter(({ score }) => score > 0)
      .sort((a, b) => b.score - a.score)
      .slice(0, MAX_HITS)
      .map(({ entry }) => entry)
  }
}
