import { z } from 'zod'
import type { StudioLink } from '../../studio/client.ts'
import type { StudioResult } from '../../studio/result.ts'
import { tool, wholeNumber } from '../tool.ts'
import { errorResult, outcomeResult, toToolResult } from '../tool-result.ts'
import type { Toolbox } from '../toolbox.ts'
import { DOC_FETCH_ROOTS, devforumTopicId, normalizeDocUrl } from './docs-urls.ts'
import { withBlockedHint } from './docs-web.ts'

const MAX_KEYWORDS = 6

const isNoMatch = (text: string) => /^\s*no match/i.test(text)

/** Studio looks for the query as one phrase, and models like to send several words. */
async function queryDocsWithKeywordFallback(studio: StudioLink, call: object, query?: string): Promise<StudioResult> {
  const first = await studio.call('http_get', { ...call, query })
  if (!first.ok || !query || /^".*"$/s.test(query) || !isNoMatch(first.text)) return first
  const keywords = [...new Set(query.match(/\S{2,}/g))].slice(0, MAX_KEYWORDS)
  if (keywords.length < 2) return first

  const blocks: string[] = []
  for (const keyword of keywords) {
    const reply = await studio.call('http_get', { ...call, query: keyword })
    if (reply.ok && !isNoMatch(reply.text)) blocks.push(`— matches for "${keyword}" —\n${reply.text}`)
  }
  if (blocks.length === 0) return first
  const text = [`No single-phrase match for "${query}"; showing per-keyword matches instead:`, ...blocks].join('\n\n')
  return { ...first, text }
}

export const docsReadTool = ({ studio, services }: Toolbox) =>
  tool({
    description:
      'Fetch one official docs page, or one DevForum thread (accepted answer first, flagged if old), as Markdown. Prefer a url from docs_search. Pass a query to extract the matching sections instead of the whole page.',
    input: {
      url: z
        .string()
        .describe(
          `An address under ${DOC_FETCH_ROOTS.join(' (from docs_search) or ')}, ending in ".md" or "llms.txt"; or a DevForum /t/ topic address.`,
        ),
      query: z
        .string()
        .optional()
        .describe(
          'ONE keyword, class or member name to extract, e.g. "Anchored" or "UITextSizeConstraint". Never a sentence or a topic phrase: those match nothing and return scattered fragments. Omit it to read the whole page.',
        ),
      context_lines: wholeNumber().optional().describe('Lines of context per match. Default 3.'),
      return_full: z.boolean().optional().describe('With a query that matches, return the whole document anyway.'),
    },
    async run({ url, query, ...extent }) {
      const topicId = devforumTopicId(url)
      if (topicId) return outcomeResult(await services.readDevforumThread(topicId))
      const page = normalizeDocUrl(url)
      if (!page) {
        return errorResult(
          `Only Roblox documentation URLs can be fetched. Expected one starting with ${DOC_FETCH_ROOTS.join(' or ')}, got: ${url.trim()}`,
        )
      }
      const call = { url: page.href, ...extent }
      const reply = await queryDocsWithKeywordFallback(studio, call, query?.trim() || page.section)
      return toToolResult(reply.ok ? reply : { ...reply, error: withBlockedHint(reply.error, page.href) })
    },
  })
