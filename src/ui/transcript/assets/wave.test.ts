/*
 * Pins down how the clock rounds and pads, and that bar heights depend on the id alone and stay
 * between 16 and 100.
 */
import { expect, test } from 'vitest'
import { formatClock, waveHeights } from './wave.ts'

test.each([
  [0, '0:00'],
  [59.9, '0:59'],
  [75, '1:15'],
])('%d seconds are %s', (seconds, text) => {
  expect(formatClock(seconds)).toBe(text)
})

test('a sound always has the same bars', () => {
  // A seed of 0 would stay 0 in the generator, so id 0 starts from 1 and shares its bars with id
  // 1.
  expect(waveHeights(0)).toEqual(waveHeights(1))
  expect(waveHeights(4871236509)).toEqual(waveHeights(4871236509))
  expect(waveHeights(4871236509)).not.toEqual(waveHeights(4871236510))
  for (const id of [1, 4871236509, Number.MAX_SAFE_INTEGER]) {
    expect(waveHeights(id).filter((height) => height >= 16 && height <= 100)).toHaveLength(30)
  }
})
