import { expect, test } from 'vitest'
import { BUILTIN_PICKER_MODELS } from '../../../shared/models.ts'
import { isCacheHot, orderedModels } from './model-rules.ts'

test('the menu begins with what suits most, and ends with what is for developers', () => {
  expect(orderedModels(BUILTIN_PICKER_MODELS.toReversed()).map(({ label }) => label)).toEqual([
    'GLM 5.3 Flash',
    'Orvane Lite',
    'DeepSeek V4.1 Flash',
    'GPT-6 Luna',
    'GPT-6.1 Sol',
    'Claude Opus 5.5',
    'Free',
  ])
})

const used = { lastTurn: { modelId: 'a', finishedAt: 1_000_000 }, nextModelId: 'b', contextTokens: 20_000 }

test.each([
  ['a chat that was just used', { now: 1_299_999 }, true],
  ['five minutes later', { now: 1_300_000 }, false],
  ['a clock that went back', { now: 999_999 }, false],
  ['a short chat', { now: 1_000_001, contextTokens: 19_999 }, false],
  ['a chat of unknown length', { now: 1_000_001, contextTokens: undefined }, false],
  ['the same model', { now: 1_000_001, nextModelId: 'a' }, false],
  ['a chat without a run', { now: 1_000_001, lastTurn: undefined }, false],
])('%s', (_, change, isHot) => {
  expect(isCacheHot({ ...used, ...change })).toBe(isHot)
})
