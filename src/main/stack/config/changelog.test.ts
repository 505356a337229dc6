/*
 * Runs the changelog feed in a whole stack against a scripted backend, and counts the requests to
 * see when it fetches, confirms or falls back to its cache.
 */
import { expect, test } from 'vitest'
import type { ChangelogEntry } from '../../../shared/stack.ts'
import { startRemoteStack } from '../stack-fixture.ts'

const entry = (published_at_ms: unknown, fields = {}) =>
  ({
    id: `e${published_at_ms}`,
    target: 'app',
    version: '1',
    title: 'New',
    body: '',
    published_at_ms,
    ...fields,
  }) as ChangelogEntry

test('the fifty newest usable notes are fetched once, and outlast the backend', async () => {
  const { stack, backend, requestsTo, home } = await startRemoteStack()
  const many = Array.from({ length: 60 }, (_, index) => entry(index))
  // Of the three extra notes only 97 is usable: 99 has a text as its time and 98 has another
  // target. So 97 comes first with its title cut to 200, then e59 down to e11.
  backend.publishChangelog([...many, entry('99'), entry(98, { target: 'web' }), entry(97, { title: 'x'.repeat(300) })])
  const [{ entries, stale }] = await Promise.all([stack.getChangelog(), stack.getChangelog()])
  expect([entries.length, entries[0]?.title.length, entries[1]?.id, stale]).toEqual([50, 200, 'e59', false])
  await stack.getChangelog()
  expect(requestsTo('/changelog')).toHaveLength(1)

  const confirmed = await stack.getChangelog({ force: true })
  expect(requestsTo('/changelog')[1]?.headers).toHaveProperty('if-none-match')
  expect(confirmed).toMatchObject({ entries, stale: false })

  const later = await startRemoteStack({ home })
  // Two failures are needed, because the feed makes one further attempt after the first.
  later.backend.script('/changelog', [{ status: 500 }, { status: 500 }])
  expect(await later.stack.getChangelog()).toEqual({ ...confirmed, stale: true })
})

test('notes that could not be loaded are asked for again at once', async () => {
  const { stack, backend } = await startRemoteStack()
  backend.publishChangelog([entry(1)])
  // A 400 is final at once, so one scripted reply is enough.
  backend.script('/changelog', [{ status: 400 }])
  expect(await stack.getChangelog()).toMatchObject({ entries: [], stale: true })
  expect(await stack.getChangelog()).toMatchObject({ entries: [{ id: 'e1' }], stale: false })
})
