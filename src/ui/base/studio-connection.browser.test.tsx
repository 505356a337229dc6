import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import type { Tesselyn } from '../../bridge/tesselyn.ts'
import type { AgentSnapshot } from '../../shared/studio.ts'
import { useStudioConnection } from './studio-connection.ts'

const studio = (link: AgentSnapshot['link'], more: Partial<AgentSnapshot> = {}) =>
  ({
    connected: link === 'live',
    link,
    projectKey: 'place:1',
    place: 'Lobby',
    placeId: 'w1',
    availableModels: [],
    state: { mode: 'Edit', availableDataModels: ['Edit', 'Server'] },
    ...more,
  }) as unknown as AgentSnapshot

let push: (snapshot: AgentSnapshot) => void
let refusals: number

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  refusals = 0
  window.tesselyn = {
    connect: async () => {
      refusals -= 1
      if (refusals >= 0) throw new Error('not ready')
      return studio('live')
    },
    onSnapshot: (tell: typeof push) => {
      push = tell
      return () => {}
    },
  } as Tesselyn
})
afterEach(() => {
  window.tesselyn = undefined
  vi.useRealTimers()
  vi.restoreAllMocks()
})

async function follow() {
  const places: unknown[][] = []
  const hook = await renderHook(() => useStudioConnection((...place) => places.push(place)))
  const pass = (ms: number) => hook.act(() => vi.advanceTimersByTimeAsync(ms))
  const status = () => [hook.result.current.connStatus, hook.result.current.settledConnStatus]
  return { ...hook, places, pass, status, receive: (snapshot: AgentSnapshot) => hook.act(() => push(snapshot)) }
}

test('the window asks until the application answers', async () => {
  refusals = 2
  const { pass, status, places } = await follow()
  await pass(3999)
  expect(status()).toEqual(['waiting', 'waiting'])
  await pass(1)
  expect(status()).toEqual(['connected', 'connected'])
  expect(places).toEqual([['place:1', 'Lobby', 'w1']])
})

test('a short drop does not show, a lasting one does', async () => {
  const { pass, status, receive } = await follow()
  await pass(0)
  await receive(studio('degraded'))
  await pass(3000)
  expect(status()).toEqual(['reconnecting', 'connected'])
  await receive(studio('live'))
  await pass(3000)
  expect(status()).toEqual(['connected', 'connected'])

  await receive(studio('offline'))
  await pass(3999)
  expect(status()).toEqual(['waiting', 'connected'])
  await pass(1)
  expect(status()).toEqual(['waiting', 'waiting'])
})

test('a lost link neither names a place nor counts as Play', async () => {
  const { pass, receive, places, result } = await follow()
  await pass(0)
  expect(result.current.studioPlayActive).toBe(true)
  await receive(studio('degraded', { place: null }))
  await receive(studio('offline'))
  expect(places).toHaveLength(1)
  expect(result.current.studioPlayActive).toBe(false)
  await receive(studio('degraded', { place: 'Arena' }))
  expect(places.at(-1)).toEqual(['place:1', 'Arena', 'w1'])
})
