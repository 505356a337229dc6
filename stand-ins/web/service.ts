// What the stand-ins of the web, the backend and analytics share: a server that records requests and plays scripts.
import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { pipeline, Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import { setTimeout as sleep } from 'node:timers/promises'
import { gunzipSync } from 'node:zlib'

export interface WebRequest {
  method: string
  host: string
  /** Without the query. */
  path: string
  query: Record<string, string>
  headers: IncomingHttpHeaders
  /** Parsed when it is JSON, else its text; undefined when there is none. */
  body: unknown
  at: number
}

/** In a script, a reply with neither `status` nor `body` stands for the usual answer, which can so be made late. */
export interface Reply {
  status?: number
  /** Text, bytes and streams are sent as they are, everything else as JSON. */
  body?: unknown
  headers?: IncomingHttpHeaders
  delayMs?: number
  /** Holds the reply back until this promise settles. */
  until?: Promise<unknown>
  fault?: 'hangs' | 'resets'
}

export type Answer = (request: WebRequest) => Reply | Promise<Reply>

async function readRequest(incoming: IncomingMessage): Promise<WebRequest> {
  const { method = 'GET', headers } = incoming
  const { host, pathname, searchParams } = new URL(
    `https://${headers['x-forwarded-host'] ?? headers.host}${incoming.url}`,
  )
  const bytes = await buffer(incoming)
  const text = (headers['content-encoding'] === 'gzip' ? gunzipSync(bytes) : bytes).toString()
  const query = Object.fromEntries(searchParams)
  return { method, host, path: pathname, query, headers, body: parseBody(text), at: Date.now() }
}

function parseBody(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return text || undefined
  }
}

async function send(response: ServerResponse, { status = 200, body, headers, delayMs, until, fault }: Reply) {
  if (delayMs) await sleep(delayMs, undefined, { ref: false })
  await until
  if (fault === 'hangs') return
  if (fault === 'resets') return void response.destroy()
  if (body instanceof Readable) {
    response.writeHead(status, headers).flushHeaders()
    // Either side may hang up in the middle of a stream, and the other side then sees just that.
    pipeline(body, response, () => {})
  } else if (body === undefined || typeof body === 'string' || body instanceof Uint8Array) {
    response.writeHead(status, { 'content-length': String(Buffer.byteLength(body ?? '')), ...headers }).end(body)
  } else {
    response.writeHead(status, { 'content-type': 'application/json', ...headers }).end(JSON.stringify(body))
  }
}

/** "*" in a pattern stands for one segment of the path. */
function matches(pattern: string, address: string): boolean {
  const [wanted, given] = [pattern.split('/'), address.split('/')]
  return wanted.length === given.length && wanted.every((part, index) => part === '*' || part === given[index])
}

/** A server on loopback. `addressOf` gives the name under which a request is scripted. */
export async function startService(answer: Answer, addressOf = (request: WebRequest) => request.path) {
  const requests: WebRequest[] = []
  const scripts = new Map<string, Reply[]>()

  async function replyTo(request: WebRequest): Promise<Reply> {
    const address = addressOf(request)
    const script = [...scripts].find(([pattern, replies]) => replies.length > 0 && matches(pattern, address))
    const scripted = script?.[1].shift() ?? {}
    if (scripted.status !== undefined || scripted.body !== undefined || scripted.fault) return scripted
    const usual = await answer(request)
    return { ...usual, ...scripted, headers: { ...usual.headers, ...scripted.headers } }
  }

  async function serve(incoming: IncomingMessage, response: ServerResponse) {
    try {
      const request = await readRequest(incoming)
      requests.push(request)
      await send(response, await replyTo(request))
    } catch (error) {
      if (incoming.complete) console.error(`[stand-in] ${incoming.method} ${incoming.url} failed:`, error)
      response.destroy()
    }
  }

  const server = createServer(serve)
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo

  return {
    server,
    serve,
    port,
    url: `http://127.0.0.1:${port}`,
    requests,
    /** The next requests to this address get these replies, one each. After them it answers as usual. */
    script(address: string, replies: Reply[]) {
      scripts.set(address, [...replies])
    },
    stop() {
      server.closeAllConnections()
      server.close()
    },
  }
}
