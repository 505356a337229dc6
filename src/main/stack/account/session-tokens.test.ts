import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AuthUser } from '../../../shared/stack.ts'
import type { BackendResult } from '../backend.ts'
import { answered, failed, scriptedBackend } from '../backend-fixture.ts'
import { createSessionTokens } from './session-tokens.ts'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const user = { user_id: 'u' } as AuthUser
/** The backend's clock is a year ahead of this machine's. */
const SERVER_TIME = 365 * 24 * HOUR
const renewed = answered({
  session_token: 'new',
  refresh_token: 'r2',
  expires_at_ms: SERVER_TIME + HOUR,
  server_time_ms: SERVER_TIME,
  user,
})

beforeEach(() => void vi.useFakeTimers({ now: 0 }))
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

function hold(expires_at_ms: number, answer: BackendResult = renewed) {
  const { backend, calls } = scriptedBackend(() => answer)
  const onRefused = vi.fn(() => tokens.replace(undefined))
  const tokens = createSessionTokens({ backend, onRefreshed() {}, onRefused })
  tokens.replace({ session_token: 'old', refresh_token: 'r1', expires_at_ms, user })
  return { tokens, calls, times: () => calls.map(({ atMs }) => atMs) }
}

test.each([
  [HOUR, 45 * MINUTE],
  [24 * HOUR, 18 * HOUR],
  [30_000, 20_000],
  [0, 5000],
])('a session of %i ms is refreshed after %i ms, and the next by its own lifetime', async (lifetimeMs, dueMs) => {
  const { calls } = hold(lifetimeMs)
  await vi.advanceTimersByTimeAsync(dueMs + 45 * MINUTE)
  expect(calls).toMatchObject([
    { atMs: dueMs, body: { refresh_token: 'r1' } },
    { atMs: dueMs + 45 * MINUTE, body: { refresh_token: 'r2' } },
  ])
})

test('requests that find the session expired share one refresh', async () => {
  const { tokens, calls } = hold(0)
  expect(await Promise.all([tokens.getToken(), tokens.getToken(), tokens.getToken()])).toEqual(['new', 'new', 'new'])
  expect(calls).toHaveLength(1)
})

test.each([
  ['is out of reach', failed(0), 'old'],
  ['fails', failed(500), 'old'],
  ['limits', failed(429), 'old'],
  ['sends no session', answered({ session_token: 'half' }), 'old'],
  ['refuses with 401', failed(401), null],
  ['refuses with 403', failed(403), null],
])('after a refresh at a backend that %s', async (_, answer, token) => {
  expect(await hold(0, answer).tokens.getToken()).toBe(token)
})

test('during an outage refreshes back off, unless the backend refuses the token', async () => {
  vi.spyOn(Math, 'random').mockReturnValue(0)
  const { tokens, times } = hold(40_000, failed(503))
  await vi.advanceTimersByTimeAsync(130_000)
  expect(await tokens.getToken()).toBe('old')
  await tokens.handleRejectedBearer()
  tokens.dispose()
  await vi.advanceTimersByTimeAsync(HOUR)
  expect(times().map((ms) => ms / 1000)).toEqual([30, 35, 40, 45, 53, 69, 99, 129, 130])
})
