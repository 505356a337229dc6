import { PassThrough } from 'node:stream'
import { expect, onTestFinished, test, vi } from 'vitest'
import { type Reply, startService } from '../../../stand-ins/web/service.ts'
import { type BackendClientOptions, createBackendClient } from './backend.ts'

async function connect(replies: Reply[], options: Partial<BackendClientOptions> = {}) {
  const server = await startService(() => ({ body: { fine: true }, headers: { etag: '"v1"' } }))
  onTestFinished(server.stop)
  server.script('/x', replies)
  const waits: number[] = []
  let tokens = 0
  const client = createBackendClient({
    baseUrl: `${server.url}//`,
    appVersion: '1.2.3',
    getToken: async () => `token-${++tokens}`,
    sleep: async (ms) => void waits.push(ms),
    ...options,
  })
  return { client, server, waits }
}

const thrice = (reply: Reply) => [reply, reply, reply]
const limited = (retry_after_ms: unknown) => ({
  status: 429,
  body: { code: 'rate_limited', message: 'Wait.', retry_after_ms },
})
const failure = (status: number, code: string, message: string) => ({
  ok: false,
  status,
  offline: status === 0,
  error: { code, message },
})

test.each<[string, Reply[], number, object]>([
  [
    'recovers',
    [{ status: 503 }, { fault: 'resets' }],
    3,
    { ok: true, status: 200, data: { fine: true }, etag: '"v1"' },
  ],
  ['has nothing to say', [{ status: 204 }], 1, { ok: true, status: 204 }],
  ['has nothing new', [{ status: 304 }], 1, { ok: 'not-modified', status: 304 }],
  [
    'keeps resetting',
    thrice({ fault: 'resets' }),
    3,
    failure(0, 'upstream_unavailable', 'Could not reach the service.'),
  ],
  [
    'keeps failing',
    thrice({ status: 502, body: '<html>' }),
    3,
    failure(502, 'upstream_unavailable', 'The service is unavailable.'),
  ],
  ['keeps limiting', thrice({ status: 429 }), 3, failure(429, 'rate_limited', 'Too many requests.')],
  [
    'asks for a long pause',
    [limited(10_001)],
    1,
    { ok: false, status: 429, offline: false, error: limited(10_001).body, hasReason: true },
  ],
  ['refuses the token', [{ status: 401 }], 1, failure(401, 'unauthorized', 'Sign in to continue.')],
  [
    'refuses in half a form',
    [{ status: 404, body: { code: 7 } }],
    1,
    failure(404, 'invalid_request', 'The request was rejected.'),
  ],
  ['sends rubbish', [{ body: '<html>' }], 1, failure(200, 'internal', 'The server sent a response we could not read.')],
])('a backend that %s', async (_, replies, attempts, result) => {
  const { client, server } = await connect(replies)
  expect(await client.get('/x')).toEqual(result)
  expect(server.requests).toHaveLength(attempts)
})

test.each<[string, Reply]>([
  ['never answers', { fault: 'hangs' }],
  ['never ends its body', { body: new PassThrough() }],
])('a backend that %s is cut off', async (_, reply) => {
  const { client } = await connect([reply])
  const result = await client.get('/x', { retries: 0, timeoutMs: 150 })
  expect(result).toEqual(failure(0, 'upstream_unavailable', 'The request timed out.'))
})

test('each attempt carries the token of its moment, and one without auth asks for none', async () => {
  const { client, server } = await connect([{ status: 500 }])
  await client.post('x', { a: 1 }, { etag: '"v0"' })
  await client.get('/x', { auth: false })
  await client.get('/x')
  const headers = server.requests.map((request) => request.headers)
  expect(headers.map(({ authorization }) => authorization)).toEqual([
    'Bearer token-1',
    'Bearer token-2',
    undefined,
    'Bearer token-3',
  ])
  expect(server.requests[1]).toMatchObject({
    body: { a: 1 },
    headers: { 'content-type': 'application/json', 'if-none-match': '"v0"', 'x-tesselyn-app-version': '1.2.3' },
  })
  expect(headers[2]).not.toHaveProperty('content-type')
})

test('the wait that a rate limit advises is kept once, and none is taken from a failure', async () => {
  const { client, waits } = await connect([limited(10_000), { ...limited(9000), status: 503 }, limited(-5)])
  await client.get('/x', { retries: 3 })
  expect(waits).toEqual([
    expect.toSatisfy((ms) => ms >= 10_000 && ms < 10_500),
    expect.toSatisfy((ms) => ms < 500),
    expect.toSatisfy((ms) => ms < 1000),
  ])
})

test.each<[string, Reply[], Partial<BackendClientOptions>, number]>([
  ['for an answer', [{ fault: 'hangs' }], {}, 1],
  ['to try again', [limited(10_000)], { sleep: undefined }, 1],
  ['for a token', [], { getToken: () => new Promise(() => {}) }, 0],
])('a request that waits %s can be cancelled', async (_, replies, options, sent) => {
  const { client, server } = await connect(replies, options)
  const cancel = new AbortController()
  const result = client.get('/x', { signal: cancel.signal })
  await vi.waitFor(() => expect(server.requests).toHaveLength(sent))
  cancel.abort()
  expect(await result).toEqual(failure(0, 'upstream_unavailable', 'Cancelled.'))
  expect(server.requests).toHaveLength(sent)
})
