import { expect, test } from 'vitest'
import { compactTokens, contextNudgeLevel, shownPct } from './context-use.ts'

test.each([
  [159_999, 1_000_000, 'none'],
  [160_000, 1_000_000, 'soft'],
  [240_000, 1_000_000, 'strong'],
  [80_000, 200_000, 'soft'],
  [120_000, 200_000, 'strong'],
  [160_000, 0, 'soft'],
  [0, 200_000, 'none'],
  [undefined, 200_000, 'none'],
  [300_000, undefined, 'none'],
] as const)('%s tokens of %s are %s', (tokens, size, level) => {
  expect(contextNudgeLevel(tokens, size)).toBe(level)
})

test('figures are round, and never say empty or full too early', () => {
  expect([0, 0.2, 1.5, 98.7, 99.6, 120].map(shownPct)).toEqual([0, 1, 2, 99, 99, 100])
  expect([999, 84_600, 1_000_000, 1_048_576, 1_250_000].map(compactTokens)).toEqual(['999', '85k', '1M', '1M', '1.3M'])
})
