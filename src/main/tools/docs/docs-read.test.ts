import { afterAll, beforeAll, expect, test } from 'vitest'
import { openStudioTools } from '../tool-fixture.ts'
import { openWebTools } from '../web-tools-fixture.ts'

const PAGE = 'https://create.roblox.com/docs/reference/engine/classes/BasePart'
const FORUM = 'https://devforum.roblox.com'

let place: Awaited<ReturnType<typeof openStudioTools>>

beforeAll(async () => {
  place = await openStudioTools({})
})
afterAll(() => place.close())

test.each([
  [{ url: PAGE }, [undefined], /^# BasePart\n/],
  [{ url: `${PAGE}#Massless`, context_lines: 0 }, ['Massless'], /^### Massless/m],
  [{ url: `${PAGE}#Massless`, query: ' CanTouch ' }, ['CanTouch'], /### CanTouch/],
  [
    { url: PAGE, query: 'Massless a xyzzy Massless' },
    ['Massless a xyzzy Massless', 'Massless', 'xyzzy'],
    /^No single-phrase match for "Massless a xyzzy Massless"; .*\n\n— matches for "Massless" —\n/,
  ],
  [{ url: PAGE, query: 'xyzzy plugh' }, ['xyzzy plugh', 'xyzzy', 'plugh'], /^No matches for "xyzzy plugh"$/],
  [{ url: PAGE, query: '"Massless xyzzy"' }, ['"Massless xyzzy"'], /^No matches/],
  [{ url: 'https://github.com/Roblox/libmp/../../other/x.md' }, [], /^Error: Only Roblox documentation URLs/],
  [{ url: 'https://evil.example/t/310001' }, [], /^Error: Only Roblox documentation URLs/],
])('a page is read through Studio: %j', async (input, queries, text) => {
  place.studio.requests.length = 0
  expect(await place.ask('docs_read', input)).toMatch(text)
  const sent = place.studio.requests.filter(({ tool }) => tool === 'http_get')
  expect(sent.map(({ arguments: { url, query } }) => [url, query])).toEqual(
    queries.map((query) => [`${PAGE}.md`, query]),
  )
})

test('a network that blocks the documentation is not tried again', async () => {
  place.studio.faults.tools.http_get = { refuses: 'HTTP 403', times: 1 }
  expect(await place.ask('docs_read', { url: PAGE })).toMatch(
    /^Error \(isError\): HTTP 403\ncreate\.roblox\.com is unreachable/,
  )
})

test.each(['/t/310001', '/t/touched-does-not-fire/310001/2/', '/t/310001/2'])(
  '%s is read as a whole thread',
  async (path) => {
    const { ask } = await openWebTools()
    expect(await ask('docs_read', { url: FORUM + path })).toContain(`# Touched does not fire on an anchored part
Community post (DevForum), not official: posted 2020-02-10, about 5 years old, APIs may be deprecated; verify with docs_search, 14 likes. Prefer official docs where they disagree.
Source: ${FORUM}/t/310001

## Accepted answer (post 3)
One of the two must be moved by physics.

## Thread
#1`)
  },
)

test('a long thread makes room for its accepted answer', async () => {
  const { web, ask } = await openWebTools()
  web.script('devforum.roblox.com/raw/310002', [{ body: 't'.repeat(30_000) }])
  web.script('devforum.roblox.com/raw/310002/2', [{ body: 'a'.repeat(9_000) }])
  const text = await ask('docs_read', { url: `${FORUM}/t/310002` })
  expect(text).toMatch(/posted 2024-11-03, 3 likes\..*\na{8000}\n\n## Thread\nt+\n\n\[thread truncated\]$/s)
  expect(text.length).toBeCloseTo(20_000, -2)
})
