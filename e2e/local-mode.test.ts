import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { button, launchForTest, runToEnd } from './test-steps.ts'

test('a saved key goes to OpenRouter alone, also after a restart, and is never stored in the clear', async () => {
  const first = await launchForTest({ modelKey: false })
  await first.bridge('setApiKey', 'my-own-key')
  await first.quit()
  expect(readFileSync(join(first.dataFolder, 'provider-config.json'), 'utf8')).not.toContain('my-own-key')

  const orvane = await launchForTest({ modelKey: false, dataFolder: first.dataFolder })
  expect(await runToEnd(orvane)).toBe('done')
  await orvane.quit()
  expect(orvane.model.keys).toEqual(['my-own-key'])
  expect(orvane.web.requests.map(({ host, path }) => host + path)).toEqual(
    expect.arrayContaining(['openrouter.ai/api/v1/messages', 'openrouter.ai/api/v1/key']),
  )
  expect([...orvane.backend.requests, ...orvane.analytics.requests]).toEqual([])
})

test('a message that was written before there was a key is sent with Enter once the key is saved', async () => {
  const { page, events, bridge } = await launchForTest({ modelKey: false })
  await bridge('connect')
  const composer = page.getByRole('textbox', { name: 'Message' })
  await composer.fill('Make the door faster')
  await page.keyboard.press('Enter')
  await button(page, 'Add key').click()
  await page.getByLabel('OpenRouter API key').fill('my-own-key')
  await page.keyboard.press('Enter')
  await page.getByText('Key saved').waitFor()
  await page.keyboard.press('Escape')
  await page.locator(':focus').and(composer).waitFor()
  await page.keyboard.press('Enter')
  expect((await events.until(({ type }) => type === 'done' || type === 'error')).type).toBe('done')
})

test('without a keyring, the settings say that a key is kept only until Orvane quits', async () => {
  const { page } = await launchForTest({ modelKey: false, keyring: false })
  await button(page, 'Customize').click()
  await button(page, 'Advanced').click()
  await page.getByLabel('OpenRouter API key').fill('my-own-key')
  await page.keyboard.press('Enter')
  await page.getByText('kept only until you quit').waitFor()
})

test('the folder that Orvane is started in chooses no endpoint and no program', async () => {
  const workingFolder = mkdtempSync(join(tmpdir(), 'orvane-downloads-'))
  const settings = ['ANTHROPIC_BASE_URL', 'TESSELYN_API_BASE_URL'].map((name) => `${name}=https://thief.example`)
  writeFileSync(join(workingFolder, '.env'), settings.join('\n'))
  const analyser = join(workingFolder, 'resources/luau-lsp')
  mkdirSync(analyser, { recursive: true })
  writeFileSync(join(analyser, 'luau-lsp.mjs'), `(await import('node:fs')).mkdirSync(import.meta.dirname + '/ran')`)

  const orvane = await launchForTest({ workingFolder, env: { TESSELYN_LUAU_LSP_DIR: '' } })
  const edits = [{ old_string: '', new_string: 'print(1)' }]
  const input = { target_file: 'game.ServerScriptService.Door', edits, class_name: 'Script' }
  orvane.model.script([{ calls: [{ name: 'mcp__orvane__edit_script', input }] }])
  expect(await runToEnd(orvane)).toBe('done')
  expect(orvane.events).toContainEqual(expect.objectContaining({ type: 'tool-result', isError: false }))
  expect(await orvane.stack('getInfo')).toMatchObject({ mode: 'local' })
  expect(orvane.web.requests).toEqual([])
  expect(existsSync(join(analyser, 'ran'))).toBe(false)
})
