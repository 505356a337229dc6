import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createBridges } from '../../bridge/bridge.ts'
import type { AgentEvent, AgentEventEnvelope } from '../../shared/agent-events.ts'
import { CALL_PLAN_DISCARDED } from '../../shared/chats.ts'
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
  ['a gun', 300, 'done'],
  ['plan the shop', 5700, 'done'],
  ['planning the shop', 8280, 'done'],
  ['fix the wave', 8280, 'done'],
  ['fix it with a checklist', 12_060, 'done'],
])('"%s" ends after %i ms with "%s"', async (task, atMs, type) => {
  const demo = open()
  await demo.say(task, { allowAll: true })
  await pass(60_000)
  expect(demo.last()).toMatchObject({ atMs, event: { type } })
  expect(demo.types().filter((one) => ENDS.includes(one))).toEqual([type])
})

test('every chat has its own run and its own card', async () => {
  const { tesselyn, say, last } = open()
  for (const [runId, chatId] of [
    ['run-a', 'a'],
    ['run-b', 'b'],
    ['run-c', 'c'],
  ] as const) {
    await say('writeplan', { runId, chatId })
  }
  await pass(3000)
  expect(await tesselyn.stop('run-a')).toEqual({ stopped: true })
  expect(last('run-a')).toMatchObject({ event: { type: 'stopped' } })
  expect(await tesselyn.getPendingReview('a')).toBeUndefined()

  for (const chatId of ['b', 'c']) {
    const card = await tesselyn.getPendingReview(chatId)
    expect(await tesselyn.approveReview(card?.toolUseID ?? '', { planApproved: true })).toEqual({ ok: true })
  }
  await pass(3000)
  expect([last('run-b'), last('run-c')]).toMatchObject([{ event: { type: 'done' } }, { event: { type: 'done' } }])
})

test('a stopped run takes its card along and does nothing more', async () => {
  const { tesselyn, say, types, last } = open()
  await say('fix the wave')
  await pass(10_000)
  expect(last()?.event).toMatchObject({ type: 'review-requested', toolUseID: 'mock-call-run-1-7' })
  await tesselyn.stop('run-1')
  await pass(60_000)
  expect(types().slice(-2)).toEqual(['review-resolved', 'stopped'])
  expect(await tesselyn.stop('run-1')).toEqual({ stopped: false })
  expect(await tesselyn.approveReview('mock-call-run-1-7')).toMatchObject({ ok: false })

  await say('fix the wave', { runId: 'run-2', allowAll: true })
  await pass(10_000)
  expect(last('run-2')).toMatchObject({ event: { type: 'done' } })
})

test('only what a permission covers goes on by itself', async () => {
  const { tesselyn, say, last } = open()
  await say('writeplan', { runId: 'plan', chatId: 'a' })
  await say('bossnight', { runId: 'questions', chatId: 'b' })
  await say('fix it', { runId: 'edit', chatId: 'c' })
  await pass(10_000)
  await tesselyn.setChatAllowAll('d', true)
  await pass(1000)
  expect([last('plan'), last('questions'), last('edit')]).toMatchObject([
    { event: { type: 'review-requested' } },
    { event: { type: 'review-requested' } },
    { event: { type: 'done' } },
  ])
})

test.each<[string, (page: ReturnType<typeof open>['tesselyn'], id: string) => unknown, string]>([
  ['built', (page, id) => page.approveReview(id, { planApproved: true }), 'Applied'],
  [
    'sent back with remarks',
    (page, id) => page.approveReview(id, { planFeedback: 'Cheaper' }),
    'The user wants the plan revised.',
  ],
  ['rejected', (page, id) => page.rejectReview(id), CALL_PLAN_DISCARDED],
  ['discarded', (page) => page.discardPlanDraft('a'), CALL_PLAN_DISCARDED],
  ['left with plan mode', (page) => page.setPlanMode('a', false), CALL_PLAN_DISCARDED],
])('a plan that is %s', async (_, answer, lastResult) => {
  const isBuilt = lastResult === 'Applied'
  const { tesselyn, say, types, all } = open()
  await say('bossnight')
  await pass(3000)
  await tesselyn.approveReview('mock-call-run-1-q')
  await pass(1000)
  expect(await tesselyn.getPlanMode('a')).toBe(true)
  await answer(tesselyn, 'mock-call-run-1-wp')
  await pass(10_000)
  expect(types().includes('plan-approved')).toBe(isBuilt)
  expect(types().includes('plan-discarded')).toBe(!isBuilt)
  expect(all('tool-result').at(-1)?.preview).toContain(lastResult)
  expect(types().at(-1)).toBe('done')
})

test('a pick waits while it is looked at, and takes the recommended asset in the end', async () => {
  const { tesselyn, say, all, last } = open()
  await say('pick something')
  await pass(20_000)
  expect(await tesselyn.holdAssetPick('mock-call-run-1-pick', true)).toEqual({ ok: true })
  await pass(60_000)
  expect(last()?.event.type).toBe('review-requested')
  await tesselyn.holdAssetPick('mock-call-run-1-pick', false)
  await pass(5401)
  expect(all('tool-result').at(-1)).toMatchObject({ isError: false, preview: expect.stringContaining('8640678553') })
  expect(await tesselyn.holdAssetPick('mock-call-run-1-pick', true)).toEqual({ ok: false })
})

test('undo takes back every script that a message changed, once', async () => {
  const { tesselyn, say } = open()
  await say('handoff', { runId: 'run-1', chatId: 'a' })
  await say('fix it', { runId: 'run-2', chatId: 'b', allowAll: true })
  await pass(20_000)
  expect(await tesselyn.rollbackToRuns(['run-1'])).toEqual({ ok: true, rolledBack: 1 })
  expect(await tesselyn.rollbackToRuns(['run-1'])).toEqual({ ok: true, rolledBack: 0 })
  expect(await tesselyn.hasApplyHistory()).toBe(true)
  expect(await tesselyn.rollbackLastEdit()).toEqual({ ok: true })
  expect(await tesselyn.rollbackLastEdit()).toMatchObject({ ok: false })
})

test('a run that cannot start says so as the application does', async () => {
  const failing = open('startError=No+key&runError=Later')
  await expect(failing.say('Hello')).rejects.toThrow("Error invoking remote method 'agent:run': Error: No key")
  const breaking = open('runError=Later&slow=3')
  await breaking.say('Hello')
  await pass(60_000)
  expect(breaking.last()).toMatchObject({ atMs: 600, event: { type: 'error', message: 'Later' } })
})

test('a new profile sees Studio start and then answer', async () => {
  const { tesselyn } = open('mock=onboarding')
  const seen = vi.fn()
  tesselyn.onSnapshot(seen)
  const state = async () => [await tesselyn.isStudioRunning(), (await tesselyn.connect()).connected]
  expect(await state()).toEqual([false, false])
  await pass(2000)
  expect(await state()).toEqual([true, false])
  await pass(3000)
  expect(seen.mock.calls).toMatchObject([[{ connected: true, place: 'Zombie Shooter' }]])
})
