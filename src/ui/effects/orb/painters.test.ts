/*
 * Checks the orb's figures as plain data, without a canvas: `frameOf` resolves a preset and calls
 * its painter directly. Broad checks run over every state, while the cube's timing, the scaling,
 * the final sorting and the ink are pinned to worked numbers.
 */
import { expect, test } from 'vitest'
import { MODE_FRAMES } from './animate-orb.ts'
import { applyMoves, makeMoves, solveCycle } from './cube-moves.ts'
import { finalizeFrame, inkColor } from './frame.ts'
import { type OrbSize, resolvePreset } from './presets.ts'
import { BASE_PROFILES, scaleCounts, scaleRadii } from './profiles.ts'
import { LABELS, type OrbState } from './states.ts'

function frameOf(state: OrbState, size: OrbSize, t: number) {
  const { mode, opts } = resolvePreset(state, size)
  return MODE_FRAMES[mode](size, t, opts)
}

test.each(Object.keys(LABELS) as OrbState[])('%s fills its canvas, stays inside it and moves', (state) => {
  for (const size of [64, 32, 20] as const) {
    for (const t of [0, 0.6, 1.9, 7.3, 86_400]) {
      const { dots } = frameOf(state, size, t)
      // The farthest edge of a dot from the centre, along either axis. Divided by half the size, 1
      // means that it touches the border of the canvas.
      const reach = Math.max(...dots.map(({ x, y, r }) => Math.max(Math.abs(x - size / 2), Math.abs(y - size / 2)) + r))
      expect(reach / (size / 2), `${size} px at ${t}`).toSatisfy((share) => share > 0.55 && share <= 1)
    }
    // The same time must give the same frame, so painters may not use random numbers or remember
    // earlier calls.
    expect(frameOf(state, size, 1.9)).toEqual(frameOf(state, size, 1.9))
    expect(frameOf(state, size, 1.9)).not.toEqual(frameOf(state, size, 0.6))
  }
})

test('the ring faces the viewer', () => {
  const { dots } = MODE_FRAMES.ring(100, 3, { ...BASE_PROFILES.ring, lanes: 1, spin: 0, wobMul: 0 })
  expect(dots).toHaveLength(88)
  // A tilted ring would project to an ellipse, with distances that vary from dot to dot.
  for (const { x, y } of dots) expect(Math.hypot(x - 50, y - 50)).toBeCloseTo(39)
})

// A slot lasts 0.42 s, and a turn is complete after 70% of it. At 0.6 s, slot 1 is 0.43 along,
// which eases to 1 - (1 - 0.43 / 0.7) ** 3 = 0.94. Move 0 is already done, so the total is 1.94.
// From 11.76 s the cube rests, and at 12.96 s the cycle starts again.
test.each([
  [0, 0, 0, 0],
  [0.3, 0, 1, 1],
  [0.6, 1, 0.94, 1.94],
  [5.881, 13, 0.99, 13.99],
  [12, -1, undefined, 0],
  [12.96 + 0.6, 1, 0.94, 1.94],
])('at %s the cube is in move %s', (time, move, turned, total) => {
  const { amount, active } = solveCycle(time, 14, 0.42, 1.2)
  expect([active, amount[active]]).toEqual([move, turned === undefined ? undefined : expect.closeTo(turned)])
  expect(amount.reduce((sum, one) => sum + one)).toBeCloseTo(total)
})

test('a move turns only its own slab', () => {
  const moves = makeMoves(14)
  expect(moves.slice(0, 2)).toEqual([
    { axis: 0, lo: 0.5, hi: 1, ang: -Math.PI / 2 },
    { axis: 2, lo: -0.5, hi: 0, ang: Math.PI / 2 },
  ])
  // Moves without an amount count as not turned, so only the first of the 14 acts.
  const first = { amount: [1], active: 0 }
  expect(applyMoves([0.6, 0.8, 0], moves, first)).toEqual({ point: [0.6, expect.closeTo(0), -0.8], inActive: true })
  // The slab's upper bound is exclusive, so x = 1 lies outside the range from 0.5 to 1.
  expect(applyMoves([1, 0, 0], moves, first)).toEqual({ point: [1, 0, 0], inActive: false })
})

test('scaling leaves the shared preset alone, and no count between 0 and 1', () => {
  const { opts } = resolvePreset('working', 20)
  expect(scaleRadii(opts, 1.1)).toMatchObject({ partR: expect.closeTo(3.168), rSizeMul: expect.closeTo(2.64) })
  // Resolving again still gives 2.88, which shows that the scaling by 1.1 worked on a copy.
  expect(resolvePreset('working', 20).opts.partR).toBeCloseTo(2.88)
  expect(scaleCounts(BASE_PROFILES.ring, 0.005)).toMatchObject({ lanes: 1, segs: 6, ghostN: 0 })
})

test('a finished frame runs from far to near, without dots too faint or too small to see', () => {
  const dot = (z: number, r: number, a?: number) => ({ x: 0, y: 0, z, r, white: 0, a })
  // An opacity of 0.019 is just below the limit and 0.02 is just on it. The radius of 0.1 is
  // raised to the default minimum of 0.3.
  const { dots } = finalizeFrame([dot(1, 2), dot(0, 2, 0.019), dot(-1, 0.1, 0.02)], [])
  expect(dots).toEqual([dot(-1, 0.3, 0.02), dot(1, 2)])
})

// Dark ink fades towards black and light ink towards white: 200 at 0.5 becomes 100 or 227.5,
// rounded to 228. The opacity passes through unchanged.
test.each([
  [0, true, undefined, 'rgba(255,255,255,0.3)'],
  [0, false, undefined, 'rgba(0,0,0,0.3)'],
  [0.5, true, { r: 200, g: 100, b: 0 }, 'rgba(100,50,0,0.3)'],
  [0.5, false, { r: 200, g: 100, b: 0 }, 'rgba(228,178,128,0.3)'],
])('ink faded by %s, dark: %s, tint: %o', (white, dark, tint, color) => {
  expect(inkColor(white, 0.3, dark, tint)).toBe(color)
})
