import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ProjectManifest } from '../../studio/project-manifest.ts'
import { scriptedStudio } from '../../studio/scripted-studio-fixture.ts'
import { type CoreState, createCoreState } from '../core-state.ts'
import { createManifestCache, type ManifestCache } from './manifest-cache.ts'

let mode: string
const studio = await scriptedStudio(() => `Current Studio Mode: ${mode}`)
let state: CoreState
/** Studio's answers, by the name of the place. */
let reads: ((place: string) => void)[]
let manifests: ManifestCache

const known = async () => (await manifests.projectContext())?.place

/** Until Studio has told its mode. */
const begun = (count: number) => vi.waitFor(() => expect(reads).toHaveLength(count), { interval: 0 })

const open = (placeId: string) => {
  state.snapshot = { connected: true, placeId } as typeof state.snapshot
}

beforeEach(() => {
  vi.useFakeTimers()
  mode = 'Edit'
  state = createCoreState()
  state.studio = studio
  reads = []
  manifests = createManifestCache({
    state,
    collect: () =>
      new Promise((done) =>
        reads.push((place) => done({ ok: true, manifest: { place, studioMode: mode } as ProjectManifest })),
      ),
  })
  open('w1')
})
afterEach(() => void vi.useRealTimers())

test('one reading serves all runs of a minute, until the place changes', async () => {
  const both = Promise.all([known(), known()])
  await begun(1)
  reads[0]?.('first')
  expect(await both).toEqual(['first', 'first'])
  vi.advanceTimersByTime(1)
  manifests.outdate()
  vi.advanceTimersByTime(1)
  const next = known()
  await begun(2)
  reads[1]?.('second')
  expect(await next).toBe('second')

  vi.advanceTimersByTime(59_999)
  expect(await known()).toBe('second')
  expect(reads).toHaveLength(2)
  vi.advanceTimersByTime(1)
  void known()
  await begun(3)
})

test.each([
  ['the place has changed', () => manifests.outdate()],
  ['nothing else has happened', () => {}],
])('after the clock was set back, the place is read anew when %s', async (_, happen) => {
  const first = known()
  await begun(1)
  reads[0]?.('first')
  await first
  vi.setSystemTime(Date.now() - 3_600_000)
  happen()
  const next = known()
  await begun(2)
  reads[1]?.('second')
  expect(await next).toBe('second')
  expect(await known()).toBe('second')
})

test('a place is read anew once Play has begun or ended', async () => {
  for (const [index, next] of ['Edit', 'Play', 'Edit'].entries()) {
    mode = next
    const place = known()
    await begun(index + 1)
    reads[index]?.(`in ${next}`)
    expect(await place).toBe(`in ${next}`)
    expect(await known()).toBe(`in ${next}`)
  }
})

test('no run waits for a Studio that does not respond', async () => {
  state.snapshot = { connected: false, placeId: 'w1' } as typeof state.snapshot
  expect(await known()).toBeUndefined()
  expect(reads).toHaveLength(0)
})

test('a run does not wait long for a slow Studio', async () => {
  const waiting = known()
  await vi.advanceTimersByTimeAsync(3_000)
  expect(await waiting).toBeUndefined()
  reads[0]?.('late')
  await vi.advanceTimersByTimeAsync(60_000)
  const again = known()
  await vi.advanceTimersByTimeAsync(3_000)
  expect(await again).toBe('late')

  open('w2')
  const elsewhere = known()
  reads[1]?.('of the first place')
  expect(await elsewhere).toBeUndefined()
})
