import { afterEach, expect, test, vi } from 'vitest'
import { ROBLOX_HOSTS } from '../../../stand-ins/web/roblox/roblox-hosts.ts'
import type { Reply } from '../../../stand-ins/web/service.ts'
import { openWebTools } from './web-tools-fixture.ts'

const FAULTS = {
  down: { fault: 'resets' },
  slow: { fault: 'hangs' },
  limited: { status: 429, body: { errors: [{ code: 4, message: 'Too many requests' }] } },
  html: { headers: { 'content-type': 'text/html' }, body: '<html>Sign in</html>' },
} satisfies Record<string, Reply>

const NO_GAME = 'Error: no game details for universe 9001'
const SLOW = 'the request timed out (network too slow or offline)'
const blocked = (site: string) =>
  `\n${site}.roblox.com is unreachable from this network, so this fetch does not work. Do not retry it or ask the user to do anything. Carry on from your own knowledge and say it is unverified.`

const robloxApi = (start: string) => ({
  down: `${start}request failed: fetch failed`,
  slow: `${start}request failed: ${SLOW}`,
  limited: `${start}HTTP 429: Too many requests`,
  html: `${start}non-JSON: <html>Sign in</html>`,
})

/** A call, the time-outs of its requests in seconds, and its answer to each fault. */
const CALLS: [string, Record<string, unknown>, number[], Record<keyof typeof FAULTS, unknown>][] = [
  [
    'view_assets',
    { asset_ids: [7] },
    [15, 4],
    {
      down: '7: not found or not readable (economy details request failed: fetch failed)',
      slow: `7: not found or not readable (economy details request failed: ${SLOW})`,
      limited: '7: not found or not readable (economy details HTTP 429: Too many requests)',
      html: '7: not found or not readable (economy details returned non-JSON: <html>Sign in</html>)',
    },
  ],
  ['look_game', { query: 'Pet Harbor' }, [15], robloxApi('Error: search failed: ')],
  ['look_game', { chart: 'playing' }, [15], robloxApi('Error: chart failed: ')],
  ['look_game', { place_id: 5 }, [15], robloxApi('Error: ')],
  [
    'look_game',
    { universe_id: 9001 },
    [15, 15, 15, 15, 15],
    {
      down: `${NO_GAME} (request failed: fetch failed)`,
      slow: `${NO_GAME} (request failed: ${SLOW})`,
      limited: `${NO_GAME} (HTTP 429: Too many requests)`,
      html: `${NO_GAME} (non-JSON: <html>Sign in</html>)`,
    },
  ],
  [
    'docs_search',
    { query: 'Touched', source: 'official' },
    [12, 15, 15],
    {
      down: `Error: docs search request failed: fetch failed${blocked('create')}`,
      slow: `Error: docs search request failed: timed out${blocked('create')}`,
      limited: 'Error: docs search returned HTTP 429.',
      html: 'Error: docs search returned non-JSON.',
    },
  ],
  [
    'docs_search',
    { query: 'Touched', source: 'forum' },
    [12],
    {
      down: `Error: DevForum search failed: fetch failed${blocked('devforum')}`,
      slow: `Error: DevForum search failed: timed out${blocked('devforum')}`,
      limited: 'Error: DevForum is rate limiting searches; wait a bit before retrying.',
      html: 'Error: DevForum search returned an unreadable response.',
    },
  ],
  [
    'docs_search',
    { query: 'Touched' },
    [12, 12, 15, 15],
    {
      down: `Error: docs search request failed: fetch failed${blocked('create')}\nThe DevForum is not reachable either.`,
      slow: `Error: docs search request failed: timed out${blocked('create')}\nThe DevForum is not reachable either.`,
      limited: 'Error: docs search returned HTTP 429.\nDevForum is rate limiting searches; wait a bit before retrying.',
      html: 'Error: docs search returned non-JSON.\nDevForum search returned an unreadable response.',
    },
  ],
  [
    'docs_read',
    { url: 'https://devforum.roblox.com/t/310001' },
    [12, 12],
    {
      down: `Error: DevForum request failed: fetch failed${blocked('devforum')}`,
      slow: `Error: DevForum request failed: timed out${blocked('devforum')}`,
      limited: 'Error: DevForum returned HTTP 429.',
      // A thread is plain text, and may hold markup itself.
      html: expect.stringContaining('not official: date unknown.'),
    },
  ],
]

afterEach(() => vi.restoreAllMocks())

test.each(
  CALLS.flatMap(([tool, input, seconds, answers]) =>
    (Object.keys(FAULTS) as (keyof typeof FAULTS)[]).map(
      (fault) => [tool, input, fault, seconds, answers[fault]] as const,
    ),
  ),
)('%s of %j while the web is %s', async (tool, input, fault, seconds, answer) => {
  const { web, ask } = await openWebTools()
  for (const host of Object.keys(ROBLOX_HOSTS)) web.host(host, () => FAULTS[fault])
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const realTimeout = AbortSignal.timeout
  const timeouts = vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => realTimeout(fault === 'slow' ? 10 : ms))

  expect(await ask(tool, input)).toEqual(answer)
  expect(timeouts.mock.calls.map(([ms]) => ms / 1000)).toEqual(seconds)
})
