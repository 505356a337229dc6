import { cutHead } from '../../../shared/text.ts'

const INSTANCE_PATH = /\bgame(?:\.[A-Za-z_]\w*){2,}/g
const POSIX_PATH = /\/(?:[^\s/:*?"<>|]+\/)+[^\s/:*?"<>|]*/g
const WINDOWS_PATH = /[a-z]:[\\/](?:[^\s\\/:*?"<>|]+[\\/])*[^\s\\/:*?"<>|]*/gi
const UNC_PATH = /\\\\[^\s\\]+(?:\\[^\s\\]+)+/g

const BEARER = /\bBearer\s+[\w.~+/=-]+/gi
const API_KEY = /\bsk-[\w-]{16,}/g
// In these three the deciding end is an optional group, so a long word that is no secret is passed over in one step.
// Were it required, the search would begin again at each letter of the word, and take minutes for a transcript.
const JSON_WEB_TOKEN = /\beyJ[\w-]{4,}(\.[\w-]{4,}\.[\w-]*)?/g
const EMAIL = /[\w.%+-]+(@[a-z\d.-]+\.[a-z]{2,})?/gi
const ADDRESS = /(:\/\/(?<=[a-z][\d+.-]*:\/\/)[^\s?#'"<>]+)(\?[^\s#'"<>]*)?/gi

const MAX_PROPERTY_LENGTH = 200

export const MESSAGE_LIMITS = { maxLength: 500, maxNewlines: 2 }
export const STACK_LIMITS = { maxLength: 2500, maxNewlines: 24 }

/** Whether a text may hold something that the user or the agent wrote, or that names their files or place. */
export const isContentLikeString = (text: string): boolean =>
  text.length > MAX_PROPERTY_LENGTH ||
  [/[\r\n]/, INSTANCE_PATH, POSIX_PATH, WINDOWS_PATH, UNC_PATH].some((pattern) => text.search(pattern) >= 0)

/** Replaces credentials, e-mail addresses and the queries of web addresses. */
export const redactSecrets = (text: string): string =>
  text
    .replace(BEARER, 'Bearer <secret>')
    .replace(API_KEY, '<secret>')
    .replace(JSON_WEB_TOKEN, (word, rest) => (rest ? '<token>' : word))
    .replace(EMAIL, (word, domain) => (domain ? '<email>' : word))
    .replace(ADDRESS, (whole, address, query) => (query ? `${address}?<query>` : whole))

/** An error's text as it may leave the machine: without secrets and paths, and short. */
export function scrubErrorText(text: string, { maxLength, maxNewlines } = MESSAGE_LIMITS): string {
  let breaks = 0
  const scrubbed = redactSecrets(text)
    .replace(WINDOWS_PATH, '<path>')
    .replace(UNC_PATH, '<path>')
    .replace(POSIX_PATH, '<path>')
    .replace(INSTANCE_PATH, '<instance>')
    .replace(/\r\n|[\r\n]/g, () => (++breaks <= maxNewlines ? '\n' : ' '))
  return cutHead(scrubbed, maxLength)
}
