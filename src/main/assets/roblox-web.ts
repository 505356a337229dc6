/** Roblox's public web APIs, which answer without a sign-in. */

import { fieldsOf, parseJson, recordsIn, textOf } from '../../shared/outside-data.ts'
import { cutHead } from '../../shared/text.ts'
import { downloadImage, type Fetch, fetchText, type WebReply } from '../web.ts'

export const ROBLOX_DOMAIN = 'roblox.com'

const ROBLOX_API_TIMEOUT_MS = 15_000
const UA = { 'user-agent': 'Orvane/1.0' }

export const robloxUrl = (host: 'apis' | 'catalog' | 'economy' | 'games' | 'thumbnails' | 'www', path: string) =>
  `https://${host}.${ROBLOX_DOMAIN}${path}`

/** A GET, or a POST when there is a body. */
export async function askRoblox(
  fetch: Fetch,
  url: string,
  { body, timeoutMs = ROBLOX_API_TIMEOUT_MS }: { body?: object; timeoutMs?: number } = {},
): Promise<WebReply> {
  const headers = { ...UA, accept: 'application/json' }
  if (!body) return fetchText(fetch, url, timeoutMs, { headers })

  const post = (token?: string) =>
    fetchText(fetch, url, timeoutMs, {
      method: 'POST',
      headers: { ...headers, 'content-type': 'application/json', ...(token && { 'x-csrf-token': token }) },
      body: JSON.stringify(body),
    })
  const reply = await post()
  // Roblox refuses a POST without a token, and sends with the refusal the token that it wants.
  const token = reply.answered && reply.status === 403 && reply.headers.get('x-csrf-token')
  return token ? post(token) : reply
}

export const downloadRobloxImage = (fetch: Fetch, url: string) => downloadImage(fetch, url, UA)

/** Roblox's own words for a refusal, else the start of whatever answered. */
export function refusalDetail(body: string, maxChars: number): string {
  const [first] = recordsIn(fieldsOf(parseJson(body)).errors)
  return textOf(first?.message) || cutHead(body, maxChars)
}
