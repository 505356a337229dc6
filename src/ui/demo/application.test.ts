import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createBridges } from '../../bridge/bridge.ts'
import type { AgentEvent, AgentEventEnvelope } from '../../shared/agent-events.ts'
import type { ReviewEvent } from '../../shared/reviews.ts'
import { readDemoSettings } from './address.ts'
import { createDemoApplication } from './application.ts'
import { seededChats } from './seeds.ts'

const START = 1e12

beforeEach(() => void vi.useFakeTimers({ now: START }))
afterEach(() => void vi.useRealTimers())

function open(address = '') {
  const settings = readDemoSettings(new URLSearchParams(address))
  const { raw } = createDemoApplication({ settings, chats: seededChats(settings) })
  const { tesselyn } = createBridges(raw, { arguments: [], platform: 'win32' })
  const events: (AgentEventEnvelope & { atMs: number })[] = []
  tesselyn.onAgentEvent((news) => events.push({ ...news, atMs: Date.now() - START }))

  const of = (runId: string) => events.filter((news) => news.runId === runId)
  return {
    tesselyn,
    say: (task: string, { runId = 'run-1', chatId = 'a', allowAll = false } = {}) =>
      tesselyn.run(task, 'm', 'agent', undefined, chatId, undefined, allowAll, runId),
    types: (runId = 'run-1') => of(runId).map(({ event }) => event.type),
    last: (runId = 'run-1') => of(runId).at(-1),
    all: <Type extends (AgentEvent | ReviewEvent)['type']>(type: Type) =>
      events.map(({ event }) => event).filter((event) => event.type === type) as Extract<
        AgentEvent | ReviewEvent,
        { type: Type }
      >[],
  }
}

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)
const ENDS = ['done', 'error', 'stopped']

test.each([
  ['playtestui', 5000, 'done'],
  ['handoff', 18_800, 'done'],
  ['courtyard', 8000, 'done'],
  ['sandbag', 19_200, 'done'],
  ['subagents', 10_800, 'done'],
  ['subagents stopmid', 6800, 'stopped'],
  ['stress', 20_000, 'done'],
  [' /compact ', 1200, 'done'],
  ['fix the wave', 8280, 'done'],
])('"%s" ends after %i ms with "%s"', async (task, atMs, type) => {
  const demo = open()
  await demo.say(task, { allowAll: true })
  await pass(60_000)
  expect(demo.last()).toMatchObject({ atMs, event: { type } })
  expect(demo.types().filter((one) => ENDS.includes(one))).toEqual([type])
})
