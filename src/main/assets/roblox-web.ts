/** Roblox's public web APIs, which answer without a sign-in. */

import { fieldsOf, parseJson, recordsIn, textOf } from '../../shared/outside-data.ts'
import { cutHead } from '../../shared/text.ts'
import { downloadImage, type Fetch, fetchText } from '../web.ts'

export const ROBLOX_DOMAIN = 'roblox.com'

const ROBLOX_API_TIMEOUT_MS = 15_000
const UA = { 'user-agent': 'Orvane/1.0' }

export const robloxUrl = (host: 'apis' | 'catalog' | 'economy' | 'games' | 'thumbnails' | 'www', path: string) =>
  `https://${host}.${ROBLOX_DOMAIN}${path}`

/** A GET, or a POST when there is a body. */
export const askRoblox = (
  fetch: Fetch,
  url: string,
  { body, timeoutMs = ROBLOX_API_TIMEOUT_MS }: { body?: object; timeoutMs?: number } = {},
) =>
  fetchText(fetch, url, timeoutMs, {
    headers: { ...UA, accept: 'application/json', ...(body && { 'content-type': 'application/json' }) },
    ...(body && { method: 'POST', body: JSON.stringify(body) }),
  })

export const downloadRobloxImage = (fetch: Fetch, url: string) => downloadImage(fetch, url, UA)

/** Roblox's own words for a refusal, else the start of whatever answered. */
export function refusalDetail(body: string, maxChars: number): string {
  const [first] = recordsIn(fieldsOf(parseJson(body)).errors)
  return textOf(first?.message) || cutHead(body, maxChars)
}
