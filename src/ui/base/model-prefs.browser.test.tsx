/*
 * Checks which model a new chat starts on, how the last used and the disabled models are stored,
 * and which effort is suggested for a model. The tests go through the browser's real localStorage,
 * which is emptied before each one. Within a test the order matters, because later lines rely on
 * what earlier ones stored.
 */
import { beforeEach, expect, test } from 'vitest'
import { BUILTIN_PICKER_MODELS, findModel, type ModelChoice } from '../../shared/models.ts'
import {
  filterEnabledModels,
  readLastUsedModel,
  recommendedEffortForModel,
  resolveStartupModel,
  setModelEnabled,
  writeDefaultModelPolicy,
  writeLastUsedModel,
} from './model-prefs.ts'

beforeEach(() => localStorage.clear())

const LIGHT = 'stealth/cat-jam'
const RECOMMENDED = 'z-ai/glm-5.3-flash'
const LUNA = 'openai/gpt-6-luna'

test('a new chat starts on the model that suits its user', () => {
  expect(resolveStartupModel(LIGHT)).toBe(LIGHT)
  // An id that the catalogue lacks gives way to the app's own default, which is LIGHT here.
  expect(resolveStartupModel('maker/unheard-of')).toBe(LIGHT)
  expect(resolveStartupModel(LIGHT, true)).toBe(RECOMMENDED)
  setModelEnabled(RECOMMENDED, false)
  expect(resolveStartupModel(LIGHT, true)).toBe(LIGHT)

  writeLastUsedModel(LUNA)
  // LUNA is stored as last used by now, but it has no say until the policy is 'last-used'.
  expect(resolveStartupModel(LIGHT)).toBe(LIGHT)
  writeDefaultModelPolicy('last-used')
  expect(resolveStartupModel(LIGHT)).toBe(LUNA)
  setModelEnabled(LUNA, false)
  expect(resolveStartupModel(LIGHT)).toBe(LIGHT)
})

test('the last model used is found where earlier versions kept it', () => {
  // The newer key holds a model that no longer exists, so the reader goes on to the older key.
  localStorage.setItem('tesselyn.lastUsedModel', '"maker/gone"')
  localStorage.setItem('tesselyn.defaultModel', JSON.stringify(LUNA))
  expect(readLastUsedModel()).toBe(LUNA)
  writeLastUsedModel('maker/gone')
  expect(readLastUsedModel()).toBe(LUNA)
})

test('one model always stays on', () => {
  const [last, ...others] = BUILTIN_PICKER_MODELS.map(({ id }) => id)
  for (const id of others) setModelEnabled(id, false)
  // With all the others off one model is left, so this call changes nothing and the set keeps its
  // size.
  expect(setModelEnabled(last ?? '', false).size).toBe(others.length)
  expect(filterEnabledModels(BUILTIN_PICKER_MODELS).map(({ id }) => id)).toEqual([last])

  // An older version could store all of them: then none counts as off.
  localStorage.setItem('tesselyn.disabledModels', JSON.stringify([last, ...others]))
  expect(filterEnabledModels(BUILTIN_PICKER_MODELS)).toHaveLength(BUILTIN_PICKER_MODELS.length)
})

/**
 * LUNA's entry with only the capability and the price replaced, so that a case turns on these two.
 */
const model = (capability: ModelChoice['capability'], pricePromptPerMTok: number) => ({
  ...(findModel(LUNA) as ModelChoice),
  capability,
  pricePromptPerMTok,
})

test.each([
  ['none', undefined, 'medium'],
  ['a strong one', findModel('anthropic/claude-opus-5.5'), 'high'],
  ['one that is fast enough as it is', findModel('openai/gpt-6.1-sol'), 'medium'],
  ['one at the price limit', model(3, 0.5), 'high'],
  ['a cheap one', model(3, 0.49), 'medium'],
  ['a weak one', model(2, 9), 'medium'],
])('the effort for %s', (_, choice, effort) => {
  expect(recommendedEffortForModel(choice)).toBe(effort)
})
