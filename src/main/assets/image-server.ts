/*
 * Lends pictures to Studio over HTTP for a limited time. Registering a picture starts the server
 * if needed, stores the bytes under a random id and returns the address; a request looks that id
 * up again. Both paths drop expired entries first, and no timer does so, which means that old
 * pictures stay in memory until the next request or registration.
 */
import { randomBytes } from 'node:crypto'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { errorMessage, type Outcome, refuse } from '../../shared/outcome.ts'

const TTL_MS = 15 * 60_000
const MAX_BYTES = 5 * 1024 * 1024
/**
 * The extension is not compared with the stored type. A query string may follow, but no further
 * path.
 */
const IMAGE_PATH = /^\/i\/([0-9a-f]{32})\.(?:png|jpg)(?:\?|$)/i

export type UploadableMime = 'image/png' | 'image/jpeg'

interface LocalImageEntry {
  bytes: Buffer
  mime: UploadableMime
  expiresAt: number
}

/**
 * Studio uploads a picture only from an address that it can fetch. This server listens on loopback from its first
 * picture on, holds the pictures in memory under ids that nobody can guess, and serves nothing else.
 */
export function createLocalImageServer({ now = Date.now } = {}) {
  const entries = new Map<string, LocalImageEntry>()
  let server: Server | undefined
  let listening: Promise<number> | undefined

  function pruneExpired() {
    // An entry is gone once the clock reaches its expiry, not one tick later.
    for (const [id, { expiresAt }] of entries) if (expiresAt <= now()) entries.delete(id)
  }

  function serve({ method, url = '' }: IncomingMessage, response: ServerResponse) {
    pruneExpired()
    if (method !== 'GET' && method !== 'HEAD') return response.writeHead(405).end()
    // The pattern ignores case while the stored ids are lower-case hex.
    const entry = entries.get(url.match(IMAGE_PATH)?.[1]?.toLowerCase() ?? '')
    if (!entry) return response.writeHead(404).end()
    const { bytes, mime } = entry
    // The explicit length lets a HEAD reply tell the size without sending the bytes.
    response.writeHead(200, { 'Content-Type': mime, 'Content-Length': bytes.length, 'Cache-Control': 'no-store' })
    return response.end(method === 'GET' ? bytes : undefined)
  }

  /** Gives the port. After an error the next picture starts a new server. */
  function ensureLocalImageServer(): Promise<number> {
    // The promise itself is kept, so calls that arrive while the server is still starting wait for
    // the same port.
    listening ??= new Promise<number>((resolve, reject) => {
      const fail = (cause: Error) => {
        close()
        reject(cause)
      }
      // Without unref an idle server would keep the process from exiting.
      server = createServer(serve).on('error', fail).unref()
      // Port 0 lets the system choose a free one, so the port is known only after listening.
      server.listen(0, '127.0.0.1', () => {
        const address = server?.address()
        if (address && typeof address === 'object') resolve(address.port)
        else fail(new Error('local image server failed to bind'))
      })
    })
    return listening
  }

  function close() {
    // Open keep-alive connections would otherwise delay the end of the server.
    server?.close().closeAllConnections()
    server = undefined
    listening = undefined
  }

  return {
    close,

    async registerLocalImage(bytes: Buffer, mime: UploadableMime): Promise<Outcome<{ url: string }>> {
      if (bytes.length === 0) return refuse('empty image')
      if (bytes.length > MAX_BYTES) return refuse(`image too large (max ${MAX_BYTES} bytes)`)
      try {
        const port = await ensureLocalImageServer()
        pruneExpired()
        const id = randomBytes(16).toString('hex')
        // The buffer is stored without a copy, so the caller must not change it afterwards.
        entries.set(id, { bytes, mime, expiresAt: now() + TTL_MS })
        return { ok: true, url: `http://127.0.0.1:${port}/i/${id}.${mime === 'image/jpeg' ? 'jpg' : 'png'}` }
      } catch (cause) {
        return refuse(errorMessage(cause))
      }
    },
  }
}
