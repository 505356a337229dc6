/*
 * Tests the usage store through its file: events recorded by one store and summed up by the next,
 * the days each range covers, and files that are missing or damaged. The clock is fixed, so day
 * keys and chart lengths can be written out.
 */
import { expect, test } from 'vitest'
import { testDataFolder } from './data-folder-fixture.ts'
import { createUsageStore } from './usage-store.ts'

const folder = testDataFolder()
const FILE = 'usage-stats.json'
/**
 * Months count from 0, so this is noon on 30 March 2026, local time.
 */
const today = new Date(2026, 2, 30, 12).getTime()
const open = (time = today) => folder.keep(createUsageStore({ dataFolder: folder.path(), now: () => time }))

test('what was recorded is summed up, also after a restart', async () => {
  const usage = open()
  usage.record({ runs: 1, activeMs: 500, model: 'large' })
  usage.record({ tool: 'glob' })
  // `constructor` and `__proto__` exist on every plain object. They must start from 0 like other
  // names and survive the trip through JSON.
  usage.record({ tool: 'constructor' })
  usage.record({ tool: '__proto__' })
  usage.record({ tool: '__proto__' })
  usage.record({ linesAdded: 3, linesRemoved: 1, scriptEdits: 1 })
  // Writes wait 1500 ms to be joined; without the flush the second store could read before the
  // file exists.
  await usage.flush()
  expect(await open().summary('today')).toEqual({
    linesAdded: 3,
    linesRemoved: 1,
    linesRead: 0,
    scriptEdits: 1,
    runs: 1,
    chats: 0,
    messages: 0,
    playtests: 0,
    activeMs: 500,
    tools: [
      { name: '__proto__', count: 2 },
      { name: 'glob', count: 1 },
      { name: 'constructor', count: 1 },
    ],
    models: [{ id: 'large', count: 1 }],
    daily: [{ day: '2026-03-30', runs: 1, linesAdded: 3, models: { large: 1 } }],
    since: '2026-03-30',
  })
})

test.each([
  ['today', 1, 1],
  ['7d', 3, 7],
  ['30d', 7, 30],
  ['all', 15, 30],
] as const)('%s covers calendar days', async (range, messages, chartDays) => {
  // The counts are powers of two, so each sum shows which days went in: `7d` starts on 24 March
  // and gives 1 + 2 = 3, `30d` adds the 23rd for 7, and `all` reaches 15.
  const days = { '2026-03-30': 1, '2026-03-24': 2, '2026-03-23': 4, '2025-12-31': 8 }
  // Days written by older versions lack some counters.
  const stored = Object.entries(days).map(([day, count]) => [day, { messages: count }])
  await folder.write(FILE, { version: 1, days: Object.fromEntries(stored) })
  const summary = await open().summary(range)
  // `since` names the earliest stored day, even when the range leaves it out.
  expect(summary).toMatchObject({ messages, linesRead: 0, since: '2025-12-31' })
  expect(summary.daily).toHaveLength(chartDays)
  expect(summary.daily.at(-1)?.day).toBe('2026-03-30')
})

test('a file that is damaged or missing counts as empty', async () => {
  expect(await open().summary('7d')).toMatchObject({ runs: 0, tools: [], models: [], since: null })
  await folder.write(FILE, '{"days":')
  expect((await open().summary('all')).daily).toHaveLength(30)

  // `messages` of `x` reads as 0 and becomes 1 with the record below, while `runs` keeps its 2.
  // The day that is null is dropped.
  await folder.write(FILE, { version: 1, days: { '2026-03-30': { runs: 2, messages: 'x', tools: null }, x: null } })
  const usage = open()
  usage.record({ messages: 1, tool: 'glob' })
  // `record` returns no promise, but the summary queues behind it and so includes it.
  expect(await usage.summary('all')).toMatchObject({ runs: 2, messages: 1, tools: [{ name: 'glob', count: 1 }] })
})
