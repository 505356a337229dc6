import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { scriptedStudio } from '../studio/scripted-studio.ts'
import { type CoreState, createCoreState } from './core-state.ts'
import { createProjectContext } from './project-context.ts'

const studio = await scriptedStudio(() => 'ok')
let state: CoreState
let reads: ((layout: string) => void)[]
let context: ReturnType<typeof createProjectContext<string>>

const open = (placeId: string) => {
  state.snapshot = { connected: true, placeId } as typeof state.snapshot
}

beforeEach(() => {
  vi.useFakeTimers()
  state = createCoreState()
  state.studio = studio
  reads = []
  context = createProjectContext({ state, collect: () => new Promise<string>((done) => reads.push(done)) })
  open('w1')
})
afterEach(() => void vi.useRealTimers())

test('one reading serves all runs of a minute, until the layout changes', async () => {
  const both = Promise.all([context.get(), context.get()])
  reads[0]?.('first')
  expect(await both).toEqual(['first', 'first'])
  vi.advanceTimersByTime(1)
  context.outdate()
  vi.advanceTimersByTime(1)
  const next = context.get()
  reads[1]?.('second')
  expect(await next).toBe('second')

  vi.advanceTimersByTime(59_999)
  expect(await context.get()).toBe('second')
  expect(reads).toHaveLength(2)
  vi.advanceTimersByTime(1)
  void context.get()
  expect(reads).toHaveLength(3)
})

test('nobody waits for a Studio that is away', async () => {
  state.snapshot = { connected: false, placeId: 'w1' } as typeof state.snapshot
  expect(await context.get()).toBeUndefined()
  expect(reads).toHaveLength(0)
})

test('a run does not wait long for a slow Studio', async () => {
  const waiting = context.get()
  await vi.advanceTimersByTimeAsync(3_000)
  expect(await waiting).toBeUndefined()
  reads[0]?.('late')
  await vi.advanceTimersByTimeAsync(60_000)
  const again = context.get()
  await vi.advanceTimersByTimeAsync(3_000)
  expect(await again).toBe('late')

  open('w2')
  const elsewhere = context.get()
  reads[1]?.('of the first place')
  expect(await elsewhere).toBeUndefined()
})
