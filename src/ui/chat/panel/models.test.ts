import { afterEach, beforeEach, expect, test } from 'vitest'
import { setModelEnabled } from '../../base/model-prefs.ts'
import { readReasoningEffort, writeReasoningEffort } from '../../base/prefs.ts'
import type { PanelInputs } from './inputs.ts'
import { chatOf, startClock, startPage, stopClock } from './panel-fixture.ts'

beforeEach(startClock)
afterEach(stopClock)

const LITE = 'stealth/cat-jam'
const FLASH = 'z-ai/glm-5.3-flash'
const OPUS = 'anthropic/claude-opus-5.5'

test.each<[string, string, Partial<PanelInputs>, string]>([
  ['goes on with its last model', LITE, {}, LITE],
  ['does so with an account, too', LITE, { defaultModel: LITE, hasAccount: true }, LITE],
  ['takes another when that one is no longer offered', 'gone', {}, OPUS],
  ['takes another when the own key does not pay it', LITE, { stack: { isPackaged: true, mode: 'local' } }, FLASH],
])('a chat %s', async (_, last, inputs, model) => {
  const page = startPage({ chats: [chatOf({ text: 'hello', model: last })] })
  const panel = await page.open('chat')
  await page.after(() => panel.update(inputs))
  expect(panel.get().selectedModel).toBe(model)
})

test('who signs in starts better than on what costs nothing', async () => {
  const page = startPage()
  const panel = await page.open()
  panel.chooseModel(LITE)
  await page.after(() => panel.update({ defaultModel: LITE, hasAccount: true }))
  expect(panel.get().selectedModel).toBe(FLASH)
})

test('a model that is switched off gives way to one that costs nothing', async () => {
  const page = startPage()
  const panel = await page.open()
  await page.after(() => panel.chooseModel(OPUS))
  await page.after(() => setModelEnabled(OPUS, false))
  expect(panel.get().selectedModel).toBe(LITE)
})

test('the first effort suits the model, and then it is what the user chose', async () => {
  const page = startPage()
  await page.open()
  expect(readReasoningEffort()).toBe('high')
  writeReasoningEffort('low')
  await page.open()
  expect(readReasoningEffort()).toBe('low')
})
