/*
 * Pins exact colour strings, so that a change to the derivation, the rounding or the order of the
 * border colours shows up.
 */
import { expect, test } from 'vitest'
import { getSpikeColors } from './gradients.ts'
import { lineBloomColors, lineColorPalettes } from './line-palettes.ts'
import { smallColorPalettes } from './palettes.ts'

test('the colours of a derived variant follow from its nine border colours', () => {
  expect(getSpikeColors('forest', 'dark').secondary).toBe('rgba(30, 190, 120, 0.98)')
  expect(getSpikeColors('forest', 'light')).toEqual({ primary: 'rgb(33, 115, 65)', secondary: 'rgb(22, 137, 86)' })
  // The inner list starts with the last border colour.
  expect(smallColorPalettes.ice.inner[0]?.color).toBe('rgba(65, 180, 245, 0.5)')
  // Each channel is multiplied by 0.72 and rounded: 240, 70, 170 give 172.8, 50.4, 122.4.
  expect(lineColorPalettes.candy.light[0]?.color).toBe('rgb(173, 50, 122)')
  expect(lineBloomColors.gold.dark.spikes[4]).toEqual({ color1: 'rgb(255, 215, 100)', color2: 'rgb(240, 190, 60)' })
  expect(lineBloomColors.forest.light.spikes[1]).toEqual({
    color1: 'rgba(50, 130, 50, 0.7)',
    color2: 'rgba(14, 108, 94, 0.46)',
  })
})
