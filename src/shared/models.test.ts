import { afterEach, describe, expect, test } from 'vitest'
import {
  canonicalModelId,
  FREE_PICKER_MODEL_ID,
  findModel,
  gatewayRefusalForLocalRoute,
  imageAttachmentRefusal,
  isFreeUsageModel,
  isGatewayModel,
  isModelChoice,
  type ModelChoice,
  modelCostTier,
  modelMaxOutputTokens,
  modelSupportsVision,
  overlayRemoteCatalog,
  resolvePickerModels,
  setDisabledModels,
  setIncludeDevOnlyModels,
  visiblePickerModels,
} from './models.ts'

const LITE = 'stealth/cat-jam'
const GLM = 'z-ai/glm-5.3-flash'

const model = (id: string, more: object = {}): ModelChoice => ({
  id,
  label: id,
  contextWindow: 100_000,
  capability: 2,
  pricePromptPerMTok: 1,
  priceCompletionPerMTok: 1,
  ...more,
})

const offered = () => resolvePickerModels().availableModels.map(({ id }) => id)

afterEach(() => {
  overlayRemoteCatalog(null)
  setDisabledModels([])
  setIncludeDevOnlyModels(true)
})

test.each([
  ['complete', {}, true],
  ['with a tooltip of any kind', { tooltip: 7 }, true],
  ['without an id', { id: '' }, false],
  ['of unknown strength', { capability: 5 }, false],
  ['without a context window', { contextWindow: 0 }, false],
  ['with an endless price', { pricePromptPerMTok: Number.POSITIVE_INFINITY }, false],
  ['with a null member', { vision: null }, false],
  ['with no output tokens', { maxOutputTokens: 0 }, false],
  ['with half an output token', { maxOutputTokens: 2.5 }, false],
])('an entry %s', (_, change, isValid) => {
  expect(isModelChoice(model('a', change))).toBe(isValid)
})

describe('the picker', () => {
  test('offers the built-in models, the development one only in development', () => {
    const all = offered()
    expect(all).toContain(FREE_PICKER_MODEL_ID)
    expect(resolvePickerModels().defaultModel).toBe(LITE)
    expect(resolvePickerModels({ usesOwnKey: true }).defaultModel).toBe(GLM)
    setIncludeDevOnlyModels(false)
    expect(offered()).toEqual(all.filter((id) => id !== FREE_PICKER_MODEL_ID))
  })

  test('offers the remote catalogue with what is always included, and no hidden model', () => {
    const hidden = 'inclusionai/ling-3.1-flash-1019'
    expect(overlayRemoteCatalog([model('a'), { id: 'broken' }, model(FREE_PICKER_MODEL_ID), model(hidden)])).toBe(true)
    expect(offered()).toEqual(['a', FREE_PICKER_MODEL_ID, LITE])
    expect(resolvePickerModels().availableModels[1]?.label).toBe('Free')

    expect(overlayRemoteCatalog([{ id: 'broken' }])).toBe(false)
    expect(offered()).toContain('a')
    expect(overlayRemoteCatalog(null)).toBe(true)
    expect(offered()).not.toContain('a')
  })

  test('leaves disabled models out, unless nothing would be left', () => {
    const all = offered()
    setDisabledModels([LITE])
    expect(offered()).not.toContain(LITE)
    expect(resolvePickerModels().defaultModel).toBe(GLM)
    setDisabledModels(all)
    expect(offered()).toEqual(all)
  })

  test('drops a model whose time is over', () => {
    setIncludeDevOnlyModels(false)
    const models = [model('a', { endsAtMs: 1000 }), model('b')]
    expect(visiblePickerModels(models, 999).map(({ id }) => id)).toEqual(['a', 'b', LITE])
    expect(visiblePickerModels(models, 1000).map(({ id }) => id)).toEqual(['b', LITE])
  })
})

test('a retired model counts as its successor, but cannot be found', () => {
  const retired = 'vercel/laguna-s-2.1'
  expect([isGatewayModel(retired), isFreeUsageModel(retired), findModel(retired)]).toEqual([true, true, undefined])
  expect(gatewayRefusalForLocalRoute(retired)).toMatch(/^This model is only available on a Orvane account/)
  expect(gatewayRefusalForLocalRoute(GLM)).toBeUndefined()
  expect(canonicalModelId('constructor')).toBe('constructor')
})

test('a model reads images unless some table says that it does not', () => {
  overlayRemoteCatalog([model(LITE, { vision: true }), model('blind', { vision: false })])
  expect(['', 'unknown', GLM, LITE, 'blind'].map((id) => modelSupportsVision(id))).toEqual([
    true,
    true,
    true,
    false,
    false,
  ])
  expect(modelSupportsVision('unknown', model('unknown', { vision: false }))).toBe(false)
  expect(imageAttachmentRefusal(LITE, 0)).toBeUndefined()
  expect(imageAttachmentRefusal(LITE, 1)).toMatch(/cannot read images/)
})

test('a remote entry without an output cap inherits the built-in one', () => {
  overlayRemoteCatalog([model(LITE), model('capped', { maxOutputTokens: 5 })])
  expect([LITE, 'capped', GLM, ''].map(modelMaxOutputTokens)).toEqual([131_072, 5, undefined, undefined])
})

test.each([
  [0, 0, 0],
  [1, 1, 1],
  [2, 1, 2],
  [4, 7, 3],
])('prompt price %d and completion price %d give cost tier %d', (prompt, completion, tier) => {
  const priced = model('a', { pricePromptPerMTok: prompt, priceCompletionPerMTok: completion })
  expect(modelCostTier(priced)).toBe(tier)
})
