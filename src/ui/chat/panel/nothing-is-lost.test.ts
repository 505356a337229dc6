import { afterEach, beforeEach, expect, test } from 'vitest'
import { startClock, stopClock } from './panel-fixture.ts'
import { createWorld } from './random-world-fixture.ts'

beforeEach(startClock)
afterEach(stopClock)

// The same sequences every time. VITE_SEED=… VITE_SEQUENCES=… plays others, or the one whose seed a failure names.
const { VITE_SEED = 1, VITE_SEQUENCES = 150, VITE_LENGTH = 200 } = import.meta.env
const seeds = (count: number) => Array.from({ length: count }, (_, i) => Number(VITE_SEED) + i)

async function play(seed: number, options?: { isCalm: boolean }) {
  const world = createWorld(seed, options)
  for (let i = 0; i < Number(VITE_LENGTH); i += 1) await world.act()
  return { world, story: () => `seed ${seed}: ${world.trace.join(', ')}` }
}

test('whatever happens, every text of the user is in its chat, in the queue or in the composer, once', async () => {
  for (const seed of seeds(Number(VITE_SEQUENCES))) {
    const { world, story } = await play(seed)
    expect(world.startedUnseen, story()).toEqual([])
    expect(await world.misplaced(), story()).toEqual({})
  }
}, 600_000)

test('once all is quiet, a chat shows what the application knows of it', async () => {
  for (const seed of seeds(Math.ceil(Number(VITE_SEQUENCES) / 3))) {
    const { world, story } = await play(seed, { isCalm: true })
    for (const { shown, known } of await world.views()) expect(shown, story()).toEqual(known)
  }
}, 600_000)
