import { expect, test } from 'vitest'
import { judgeUiScreenshot } from './visual-judge.ts'

const provider = { baseUrl: 'http://judge.test/', authToken: 'key' }
const image = { base64: 'aaaa', mimeType: 'image/png' }
const say = (content: unknown) => async () => Response.json({ content })

test('the judge sees the picture and the question and answers in words', async () => {
  const asked: [string, RequestInit][] = []
  const fetch: typeof globalThis.fetch = async (address, init = {}) => {
    asked.push([String(address), init])
    return Response.json({ content: [{ type: 'thinking' }, { type: 'text', text: ' FAIL\n- No UI visible ' }] })
  }
  expect(await judgeUiScreenshot(provider, image, ' a shop ', { model: 'judge/1', fetch })).toEqual({
    ok: true,
    verdict: 'FAIL\n- No UI visible',
    model: 'judge/1',
  })
  const [address, init] = asked[0] ?? []
  expect(address).toBe('http://judge.test/v1/messages')
  expect(JSON.parse(String(init?.body)).messages[0].content).toMatchObject([
    { source: { data: 'aaaa' } },
    { text: expect.stringContaining('Question / intended UI:\na shop\n') },
  ])
})

test.each<[string, typeof globalThis.fetch, string]>([
  ['silent', say([]), 'returned an empty verdict.'],
  ['broken', async () => new Response('<html>'), 'returned non-JSON: <html>'],
  ['refusing', async () => new Response('no credit', { status: 402 }), 'HTTP 402: no credit'],
  [
    'slow',
    async () => {
      throw new DOMException('', 'TimeoutError')
    },
    'request failed: the request timed out (network too slow or offline)',
  ],
])('a judge that is %s', async (_, fetch, error) => {
  expect(await judgeUiScreenshot(provider, image, '', { fetch })).toEqual({
    ok: false,
    error: `visual_check judge ${error}`,
  })
})

test('a stop ends the request to the judge', async () => {
  const stop = new AbortController()
  const fetch: typeof globalThis.fetch = async (_, init) => {
    stop.abort()
    init?.signal?.throwIfAborted()
    return say('PASS')()
  }
  expect(await judgeUiScreenshot(provider, image, '', { fetch, signal: stop.signal })).toMatchObject({ ok: false })
})
