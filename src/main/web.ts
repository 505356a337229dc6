/** Requests to public web sites. Nothing here throws. */

export type Fetch = typeof globalThis.fetch

export type WebReply =
  | { answered: true; ok: boolean; status: number; headers: Headers; body: string }
  | { answered: false; ok: false; cause: unknown }

/** In the form in which a tool passes a picture on. */
export type WebImage = { type: 'image'; data: string; mimeType: string }

const IMAGE_TIMEOUT_MS = 6_000
const IMAGE_LIMIT_BYTES = 2_000_000

/** The time-out covers the body too, and a body that breaks off counts as no answer. */
export async function fetchText(fetch: Fetch, url: string, timeoutMs: number, init: RequestInit): Promise<WebReply> {
  try {
    const reply = await fetch(url, { ...init, signal: AbortSignal.timeout(timeoutMs) })
    const { ok, status, headers } = reply
    return { answered: true, ok, status, headers, body: await reply.text() }
  } catch (cause) {
    return { answered: false, ok: false, cause }
  }
}

/**
 * A model endpoint refuses the whole chat once it holds a picture that is none or has the wrong media type, and a proxy
 * or a captive portal may answer with any text.
 */
function imageTypeOf(bytes: Buffer): string | undefined {
  const head = bytes.toString('latin1', 0, 12)
  if (head.startsWith('\x89PNG')) return 'image/png'
  if (head.startsWith('\xff\xd8\xff')) return 'image/jpeg'
  if (head.startsWith('GIF8')) return 'image/gif'
  return head.startsWith('RIFF') && head.startsWith('WEBP', 8) ? 'image/webp' : undefined
}

/** A picture for the model; undefined when it is missing, slow or too large. */
export async function downloadImage(
  fetch: Fetch,
  url: string,
  headers: Record<string, string>,
): Promise<WebImage | undefined> {
  try {
    const reply = await fetch(url, { headers, signal: AbortSignal.timeout(IMAGE_TIMEOUT_MS) })
    const chunks: Uint8Array[] = []
    let size = 0
    for await (const chunk of reply.body ?? []) {
      size += chunk.length
      if (!reply.ok || size >= IMAGE_LIMIT_BYTES) return undefined
      chunks.push(chunk)
    }
    const bytes = Buffer.concat(chunks)
    const mimeType = imageTypeOf(bytes)
    return mimeType ? { type: 'image', data: bytes.toString('base64'), mimeType } : undefined
  } catch (cause) {
    console.warn('[web] picture not downloaded', { url, cause: String(cause) })
    return undefined
  }
}
