import { expect, test } from 'vitest'
import { createUsageTally, fetchKeyUsage, summarizeMeter } from './run-meter.ts'

const provider = { baseUrl: 'http://run.test', authToken: 'key' }

test.each([
  ['wrapped', () => Response.json({ data: { usage: 3, limit: null } }), { usage: 3, limit: null }],
  ['plain', () => Response.json({ usage: 1, limit: 5, is_free_tier: true }), { usage: 1, limit: 5, isFreeTier: true }],
  ['not a number', () => Response.json({ data: { usage: '3' } }), null],
  ['empty', () => Response.json(null), null],
  ['refused', () => new Response('', { status: 401 }), null],
  ['unreadable', () => new Response('<html>'), null],
])('a key usage that is %s', async (_, answer, expected) => {
  expect(await fetchKeyUsage(provider, { fetch: async () => answer() })).toEqual(expected)
})

test('without a key no request is sent', async () => {
  const fetch = async () => Response.json({ usage: 1 })
  expect(await fetchKeyUsage({ ...provider, authToken: '' }, { fetch })).toBeNull()
})

test('a reading that takes too long is given up', async () => {
  const silent: typeof fetch = async (_, init) => {
    init?.signal?.throwIfAborted()
    return new Promise((_, fail) => init?.signal?.addEventListener('abort', fail))
  }
  expect(await fetchKeyUsage(provider, { fetch: silent, timeoutMs: 5 })).toBeNull()
  expect(await fetchKeyUsage(provider, { fetch: silent, signal: AbortSignal.abort() })).toBeNull()
})

test('every model call counts once, with its largest report', () => {
  const tally = createUsageTally()
  tally.add('a', { input_tokens: 10, output_tokens: 1 })
  tally.add('a', { input_tokens: 10, output_tokens: 8, cache_read_input_tokens: null })
  tally.add('b', { input_tokens: 5, output_tokens: Number.NaN, cache_creation_input_tokens: 2 })

  expect(summarizeMeter(tally.total(), 0.5, null, null)).toEqual({
    tokens: { input: 15, output: 8, cacheRead: 0, cacheCreation: 2, total: 25 },
    dollarsAuthoritative: null,
    dollarsSdkEstimate: 0.5,
  })
})

test.each([
  [1.2500004, 0],
  [1.2500006, 0.000001],
])('a key that went from 1.25 to %s dollars', (usage, spent) => {
  const meter = summarizeMeter(null, null, { usage: 1.25, limit: null }, { usage, limit: null })
  expect(meter.dollarsAuthoritative).toBe(spent)
})

test('one reading alone gives no cost', () => {
  expect(summarizeMeter(null, null, null, { usage: 3, limit: null }).dollarsAuthoritative).toBeNull()
})
