/** The documentation site's list of its pages, which is ranked here when the site's own search finds nothing. */

import type { Fetch } from '../../web.ts'
import { DOCS_ORIGIN, DOCS_ROOT, lastPathLabel, officialDocUrl } from './docs-urls.ts'
import { getDocs, MAX_HITS } from './docs-web.ts'

const LLMS_INDEX_URL = `${DOCS_ROOT}/llms.txt`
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
  const entries = new Map<string, LlmsIndexEntry>()
  for (const [, label = '', target = '', summary = ''] of text.matchAll(LINK)) {
    const title = label.trim()
    const url = officialDocUrl(target.startsWith('/docs/') ? DOCS_ORIGIN + target : target)?.href
    if (title && url && !entries.has(url)) entries.set(url, { title, url, summary: summary.trim() })
  }
  return [...entries.values()]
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
  let indexCache: { at: number; entries: LlmsIndexEntry[] } | undefined

  /** An old list is better than none while the site does not answer. */
  async function loadLlmsIndex(): Promise<LlmsIndexEntry[]> {
    const at = now()
    if (indexCache && at - indexCache.at < INDEX_TTL_MS) return indexCache.entries
    const reply = await getDocs(fetch, LLMS_INDEX_URL, 'text/plain', INDEX_TIMEOUT_MS)
    if (!reply.ok) return indexCache?.entries ?? []
    const entries = parseLlmsIndex(reply.body)
    if (entries.length > 0) indexCache = { at, entries }
    return entries
  }

  return async function searchViaLlmsIndex(words: string): Promise<LlmsIndexEntry[]> {
    const query = words.toLowerCase()
    const tokens = tokenize(query)
    if (tokens.length === 0) return []
    return (await loadLlmsIndex())
      .map((entry) => ({ entry, score: scoreIndexEntry(tokens, query, entry) }))
      .filter(({ score }) => score > 0)
      .sort((a, b) => b.score - a.score)
      .slice(0, MAX_HITS)
      .map(({ entry }) => entry)
  }
}
