import { afterEach, beforeEach, expect, test } from 'vitest'
import { startClock, stopClock } from './panel-fixture.ts'
import { createWorld } from './random-world.ts'

beforeEach(startClock)
afterEach(stopClock)

// A failure names its seed: VITE_SEED=… VITE_SEQUENCES=1 plays that sequence again.
const { VITE_SEED, VITE_SEQUENCES = 150, VITE_LENGTH = 200 } = import.meta.env

test('whatever happens, every text of the user is in its chat, in the queue or in the composer, once', async () => {
  const first = Number(VITE_SEED ?? Math.floor(Math.random() * 1e9))
  for (let seed = first; seed < first + Number(VITE_SEQUENCES); seed += 1) {
    const world = createWorld(seed)
    for (let i = 0; i < Number(VITE_LENGTH); i += 1) await world.act()
    expect(await world.misplaced(), `seed ${seed}: ${world.trace.join(', ')}`).toEqual({})
  }
}, 600_000)
