import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { BackendResult } from '../backend.ts'
import { answered, failed, scriptedBackend } from '../backend-fixture.ts'
import { buildRunFinishBody, usdToMicro, zeroFinish } from './run-records.ts'
import { createRunReporter, type RunReporterOptions } from './run-reporter.ts'
import { startWithPatience } from './start-with-patience.ts'

const input = { runId: 'r/1', projectKey: 'place:1', chatId: null, model: 'm', mode: 'agent' } as const
const route = (fields = {}) =>
  answered({ provider: 'openrouter', base_url: 'https://o.example/api/v1/', auth_token: 'k', ...fields })
const limited = (fields: object) => failed(429, 'rate_limited', fields)

beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
  for (const level of ['info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

/** The backend gives these answers in turn, and the last one for ever. */
function reporter(answers: BackendResult[], options: Partial<RunReporterOptions> = {}) {
  const { backend, calls } = scriptedBackend(() => answers[Math.min(calls.length, answers.length) - 1] ?? answered())
  const runs = createRunReporter({
    backend,
    getProjectHashSalt: () => 'salt',
    getVersions: () => ({ appVersion: '1', configVersion: 'c', promptVersion: 'p' }),
    isSignedIn: () => true,
    sessionReady: () => true,
    hasLocalProviderKey: async () => true,
    withValidToken: (send) => send(),
    ...options,
  })
  return {
    runs,
    calls,
    timesOf: (end: string) => calls.filter(({ path }) => path.endsWith(end)).map(({ atMs }) => atMs),
  }
}

test.each<[string, BackendResult, object]>([
  [
    'an OpenRouter route',
    route(),
    { ok: true, provider: 'openrouter', baseUrl: 'https://o.example/api', authToken: 'k' },
  ],
  ['a gateway route', route({ provider: 'gateway' }), { ok: true, baseUrl: 'https://o.example/api/v1' }],
  [
    'the older form',
    answered({ openrouter_key: 'k', openrouter_base_url: 'https://o/V1' }),
    { ok: true, baseUrl: 'https://o' },
  ],
  ['a refusal', failed(403, 'forbidden'), { ok: false, reason: 'refused', message: 'The backend says forbidden.' }],
  [
    "a refusal in the backend's own words",
    { ...failed(400, 'invalid_request'), hasReason: true },
    { ok: false, message: 'Run refused: The backend says invalid_request.' },
  ],
  ['a rate limit', limited({ retry_after_ms: 700 }), { reason: 'rate_limited', retryAfterMs: 700 }],
  ['the cap on open runs', limited({ retry_after_ms: 30_000 }), { openRuns: true }],
  ["a failure, where the user's own key is not spent", failed(500), { ok: false, reason: 'offline' }],
])('a start that is answered with %s', async (_, answer, result) => {
  expect(await reporter([answer]).runs.start(input)).toMatchObject(result)
})

test.each<[Partial<RunReporterOptions>, object]>([
  [
    { sessionReady: () => false, isSignedIn: () => false },
    { ok: false, message: 'Still starting up. Try again in a moment.' },
  ],
  [{ isSignedIn: () => false }, { ok: 'unmetered' }],
  [
    { isSignedIn: () => false, hasLocalProviderKey: async () => false },
    { ok: false, message: 'Sign in to start a run.' },
  ],
])('without a session the backend is not asked, case %#', async (options, result) => {
  const { runs, calls } = reporter([], options)
  expect(await runs.start(input)).toMatchObject(result)
  expect(calls).toEqual([])
})

test.each([{ auth_token: '' }, { provider: 'future' }])(
  'a run with the unusable route %j is closed at once',
  async (fields) => {
    const { runs, calls } = reporter([route(fields)])
    expect(await runs.start(input)).toMatchObject({ ok: false, reason: 'unsupported' })
    await vi.runAllTimersAsync()
    expect(calls[1]).toMatchObject({ path: '/runs/r%2F1/finish', body: { outcome: 'error', turns: 0 } })
    expect(runs.activeRunIds()).toEqual([])
  },
)

test.each([
  [failed(503), [0, 1000, 4000]],
  [failed(404, 'not_found'), [0, 1000, 4000]],
  [failed(0), [0, 1000, 4000]],
  [limited({}), [0, 1000, 4000]],
  [failed(400, 'invalid_request'), [0]],
  [answered(), [0]],
])('a run is finished once, however the backend answers, case %#', async (answer, times) => {
  const { runs, timesOf } = reporter([route(), answer])
  await runs.start(input)
  const finish = (runId: string = input.runId) => runs.finish(runId, zeroFinish('completed'))
  await Promise.all([finish(), finish(), finish('unknown'), vi.advanceTimersByTimeAsync(60_000)])
  await finish()
  expect(timesOf('/finish')).toEqual(times)
  expect(runs.activeRunIds()).toEqual([])
})

test.each([
  ['openrouter', [2, 4, 7]],
  ['gateway', []],
])('progress of a long %s run is posted in the minutes %j', async (provider, minutes) => {
  const spendByMinute = [0, 19_999, 20_000, 50_000, 50_000, null, 69_999, 70_000, 70_000, 900_000]
  const readKeyUsageMicro = async () => spendByMinute[Date.now() / 60_000] ?? null
  const { runs, timesOf } = reporter([route({ provider })], { readKeyUsageMicro })
  await runs.start(input)
  await vi.advanceTimersByTimeAsync(8 * 60_000)
  await runs.finish(input.runId, zeroFinish('completed'))
  await vi.advanceTimersByTimeAsync(60_000)
  expect(timesOf('/progress').map((ms) => ms / 60_000)).toEqual(minutes)
})

test('the backend gets whole numbers, and no cost rather than a wrong one', () => {
  const odd = { turns: -3, durationMs: 2.5, tokensIn: Number.NaN }
  expect(buildRunFinishBody({ ...zeroFinish('error'), ...odd })).toMatchObject({
    turns: 0,
    duration_ms: 3,
    tokens_in: 0,
  })
  expect([0.0123456789, 1.25, 0, 1e12].map(usdToMicro)).toEqual(['12346', '1250000', '0', '1000000000000000000'])
  for (const usd of [-1, -0, Number.NaN, Number.POSITIVE_INFINITY, 2e12]) expect(usdToMicro(usd)).toBeNull()
})

async function startPatiently(
  answers: BackendResult[],
  { isOnline = true, signal = undefined as AbortSignal | undefined } = {},
) {
  const { runs, calls, timesOf } = reporter(answers)
  const waits: string[] = []
  const options = {
    isOnline: () => isOnline,
    onWaiting: (reason: string) => waits.push(reason),
  }
  const [result] = await Promise.all([
    startWithPatience(runs.start, { ...input, signal }, options),
    vi.advanceTimersByTimeAsync(100_000),
  ])
  expect(new Set(calls.map(({ body }) => Object(body).run_id)).size).toBe(1)
  return { result, times: timesOf('/start'), waits }
}

test.each<[string, BackendResult[], number[]]>([
  ['outages', [failed(0), failed(503), failed(0), failed(0), failed(0), route()], [0, 500, 1500, 3500, 7500, 11_500]],
  ['a rate limit and an outage', [limited({ retry_after_ms: 700 }), failed(0), route()], [0, 700, 1700]],
  ['a long rate limit', [limited({ retry_after_ms: 40_000 }), route()], [0, 15_000]],
  [
    'rate limits that name no wait',
    [limited({ retry_after_ms: 0 }), limited({ retry_after_ms: -1 }), route()],
    [0, 500, 1000],
  ],
  ['nothing at the cap on open runs', [limited({ limited_by: 'open_runs' })], [0]],
  ['nothing after a refusal', [failed(403, 'forbidden')], [0]],
])('a start waits out %s', async (_, answers, expected) => {
  const { times, waits } = await startPatiently(answers)
  expect(times).toEqual(expected)
  expect(waits).toEqual(expected.slice(1).map(() => 'network'))
})

test('a start gives up after 75 seconds, or when it is stopped', async () => {
  const { result, times } = await startPatiently([failed(0)])
  expect(result).toMatchObject({ ok: false, reason: 'offline' })
  expect(times.at(-1)).toBe(71_500)

  const stop = new AbortController()
  setTimeout(() => stop.abort(), 600)
  expect((await startPatiently([failed(0)], { signal: stop.signal })).times).toHaveLength(2)
})

test('a machine that says it is offline still tries, after a moment', async () => {
  expect(await startPatiently([route()], { isOnline: false })).toMatchObject({ times: [2000], waits: ['network'] })
})
