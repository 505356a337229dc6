import { copyFileSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { startModel } from '../stand-ins/model/model.ts'
import { button, launchForTest, say } from './test-steps.ts'

test('a newcomer gets from the first start to an answer of the model, and is not asked again', async () => {
  const studioProgram = join(mkdtempSync(join(tmpdir(), 'orvane-no-studio-')), 'studio.cmd')
  // Fails under sh and under cmd.exe alike.
  writeFileSync(studioProgram, '#!/bin/sh\nexit 1\n', { mode: 0o755 })
  const first = await launchForTest({
    firstRun: true,
    modelKey: false,
    env: { TESSELYN_STUDIOMCP_PATH: studioProgram },
  })
  const { page } = first
  const { keyboard } = page

  await button(page, 'Connect to your place').click()
  await page.getByText('Enable Studio as MCP server').waitFor()
  expect(await page.getByRole('img', { name: 'Done' }).count()).toBe(0)
  copyFileSync(first.studio.program, studioProgram)

  await page.getByRole('radio', { name: 'Dark' }).click()
  await keyboard.press('Shift+Tab')
  await keyboard.press('ArrowRight')
  await page.getByRole('radio', { name: 'Accept edits' }).click()
  await keyboard.press('Tab')
  await keyboard.press('Enter')

  await button(page, 'Add key').click()
  await page.locator('input[type=password]:focus').waitFor()
  await keyboard.type(' sk-or-typed ')
  await keyboard.press('Enter')
  await page.getByText('Key saved.').waitFor()
  await keyboard.press('Escape')
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  await button(page, 'Send').waitFor()

  first.model.script([{ text: 'Hello, builder.' }])
  await keyboard.type('Hello')
  await keyboard.press('Enter')
  await page.getByRole('log').getByText('Hello, builder.').waitFor()
  expect(first.model.keys).toEqual(['sk-or-typed'])
  expect(first.web.requests.map(({ host, path }) => host + path)).toContain('openrouter.ai/api/v1/messages')
  await first.quit()

  const again = await launchForTest({ firstRun: true, modelKey: false, dataFolder: first.dataFolder })
  await say(again, 'Hello again')
  expect(again.model.keys).toEqual(['sk-or-typed'])
  expect(await again.page.locator('html[data-theme=dark][data-palette=blue]').count()).toBe(1)
  expect(await again.bridge('listChatPermissions', '')).toEqual(['edit'])
})

test('the fallback model answers only until a key is saved', async () => {
  const fallback = await startModel()
  onTestFinished(() => void fallback.stop())
  const orvane = await launchForTest({ modelKey: false, env: { ORVANE_FALLBACK_MODEL_URL: fallback.url } })
  await say(orvane, 'Hello')
  expect(await orvane.bridge('getApiKeyStatus')).toEqual({ hasStoredKey: false, envKeyActive: false })

  await orvane.bridge('setApiKey', 'sk-or-saved')
  await say(orvane, 'Hello again')
  expect([fallback.keys, orvane.model.keys]).toEqual([['stand-in'], ['sk-or-saved']])
})

test('with a backend the road leads through the gate to the account page, to feedback and out again', async () => {
  const orvane = await launchForTest({ firstRun: true, backend: true })
  const { page, backend, analytics } = orvane
  await page.getByRole('img', { name: 'Step 2 of 3' }).waitFor()
  await button(page, 'Continue').click()
  await button(page, 'Login with Roblox').click()
  await expect.poll(orvane.opened).toHaveLength(1)
  await orvane.openLink(backend.authorize(orvane.opened()[0] ?? ''))

  await say(orvane, 'Build a door')
  await button(page, 'Not good').click()
  await page.getByRole('textbox', { name: 'Feedback' }).fill(' No door. ')
  await page.getByRole('switch', { name: 'Include chat' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Send' }).click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
  expect(backend.requests.find(({ path }) => path === '/feedback')?.body).toMatchObject({
    rating: 'down',
    message: 'No door.',
    transcript: 'User: Build a door\n\nOrvane: Done.',
  })

  await button(page, 'Customize').click()
  await button(page, 'Manage account').click()
  await expect.poll(orvane.opened).toHaveLength(2)
  await button(page, 'Sign out').click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Sign out' }).click()
  await page.getByRole('heading', { name: 'Welcome to Orvane' }).waitFor()
  await page.getByRole('dialog').waitFor({ state: 'detached' })

  await orvane.quit()
  const steps = analytics.events.flatMap(({ properties }) => properties.step ?? [])
  const expected = ['launch', 'connect', 'setup_viewed', 'setup_look', 'auth_started', 'auth_completed']
  expect(new Set(steps)).toEqual(new Set([...expected, 'roblox_already_linked']))
})
