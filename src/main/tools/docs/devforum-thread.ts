import { refuse } from '../../../shared/outcome.ts'
import { fieldsOf, numberOf, parseJson, recordsIn, textOf } from '../../../shared/outside-data.ts'
import { cutHead } from '../../../shared/text.ts'
import { DEVFORUM_ORIGIN } from './docs-urls.ts'
import { type DocsOutcome, errorText, getDocs, withBlockedHint } from './docs-web.ts'

const DEVFORUM_MAX_CHARS = 20_000
const ACCEPTED_MAX_CHARS = 8_000
const THREAD_MIN_CHARS = 4_000
const DEVFORUM_STALE_YEARS = 2
const YEAR_MS = 365.25 * 24 * 3_600_000

interface TopicMeta {
  title: string
  createdAt: string
  likes: number
  acceptedPost: number
}

function header(topicId: string, { title, createdAt, likes }: TopicMeta, now: number): string {
  const years = (now - Date.parse(createdAt)) / YEAR_MS
  const facts = [
    createdAt && `posted ${createdAt.slice(0, 10)}`,
    years > DEVFORUM_STALE_YEARS &&
      `about ${Math.floor(years)} years old, APIs may be deprecated; verify with docs_search`,
    likes > 0 && `${likes} likes`,
  ]
  return [
    ...(title ? [`# ${title}`] : []),
    `Community post (DevForum), not official: ${facts.filter(Boolean).join(', ') || 'date unknown'}. Prefer official docs where they disagree.`,
    `Source: ${DEVFORUM_ORIGIN}/t/${topicId}`,
  ].join('\n')
}

/** Reads a DevForum thread, its accepted answer first. Only the thread itself must arrive. */
export function createDevforumReader({ fetch = globalThis.fetch, now = Date.now } = {}) {
  const fetchRaw = (path: string) => getDocs(fetch, `${DEVFORUM_ORIGIN}/raw/${path}`, 'text/plain')

  async function fetchTopicMeta(topicId: string): Promise<TopicMeta> {
    const reply = await getDocs(fetch, `${DEVFORUM_ORIGIN}/t/${topicId}.json`, 'application/json')
    const { title, created_at, like_count, ...topic } = fieldsOf(reply.ok && parseJson(reply.body))
    // The forum's software sends a list today, and sent one answer before.
    const accepted = recordsIn(topic.accepted_answers)[0] ?? fieldsOf(topic.accepted_answer)
    return {
      title: textOf(title),
      createdAt: textOf(created_at),
      likes: numberOf(like_count) ?? 0,
      acceptedPost: numberOf(accepted.post_number) ?? 0,
    }
  }

  async function acceptedSection(topicId: string, post: number): Promise<string> {
    // The opening post stands at the top of the thread anyway.
    if (post <= 1) return ''
    const reply = await fetchRaw(`${topicId}/${post}`)
    const answer = reply.ok ? reply.body.trim() : ''
    return answer && `\n\n## Accepted answer (post ${post})\n${cutHead(answer, ACCEPTED_MAX_CHARS)}`
  }

  return async function readDevforumThread(topicId: string): Promise<DocsOutcome> {
    const [meta, reply] = await Promise.all([fetchTopicMeta(topicId), fetchRaw(topicId)])
    if (!reply.ok) {
      const error = reply.answered
        ? `DevForum returned HTTP ${reply.status}.`
        : `DevForum request failed: ${errorText(reply.cause)}`
      return refuse(withBlockedHint(error, DEVFORUM_ORIGIN))
    }
    const thread = reply.body.trim()
    if (!thread) return refuse('DevForum thread is empty.')

    const head = header(topicId, meta, now()) + (await acceptedSection(topicId, meta.acceptedPost))
    const budget = Math.max(THREAD_MIN_CHARS, DEVFORUM_MAX_CHARS - head.length)
    const shown = thread.length > budget ? `${cutHead(thread, budget)}\n\n[thread truncated]` : thread
    return { ok: true, text: `${head}\n\n## Thread\n${shown}` }
  }
}
