/*
 * Changes settings through the settings dialog and checks each one where it takes effect: in the
 * tools and model that a request to the model carries, in the place, in the window, and after a
 * restart. The last test follows a memory note into a request and a chat into an exported file.
 * Every test launches an application of its own, and only the first hands its data folder to a
 * second launch. The say step returns once the run is done, so the lines after it can read the
 * requests and the place at once.
 */
import { mkdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import {
  BUILTIN_PICKER_MODELS,
  DEFAULT_PICKER_MODEL,
  FREE_PICKER_MODEL_ID,
  gatewayRefusalForLocalRoute,
} from '../src/shared/models.ts'
import { button, launchForTest, say } from './test-steps.ts'

async function openSettings(page: Page, tab: string) {
  await button(page, 'Customize').click()
  await button(page, tab).click()
}

/**
 * Waits until the dialog has left the document, so that the next click or key press goes to the
 * page behind it.
 */
async function closeSettings(page: Page) {
  await button(page, 'Close settings').click()
  await page.getByRole('dialog').waitFor({ state: 'detached' })
}

const toggle = (page: Page, name: string) => page.getByRole('switch', { name })

test('settings take effect at once and after a restart', async () => {
  const first = await launchForTest()
  let { page } = first
  await openSettings(page, 'Agent')
  await button(page, 'Permissions').click()
  await page.getByRole('menuitemradio', { name: 'Run everything' }).click()
  await toggle(page, 'Use memory').click()
  await button(page, 'Advanced').click()
  // The click makes the row take the next key press as the new shortcut for the sidebar. The end
  // of the test presses the same keys after the restart and expects the sidebar to go.
  await page.getByRole('button', { name: /^Toggle sidebar/ }).click()
  await page.keyboard.press('ControlOrMeta+j')
  await toggle(page, 'Help improve Orvane').click()
  await closeSettings(page)

  const input = { code: 'workspace:SetAttribute("Unasked", true)' }
  first.model.script([{ calls: [{ name: 'mcp__orvane__execute_luau', input }] }])
  // Nobody clicks Approve here. If the permission were not yet in force, say would go on waiting
  // for a done event.
  await say(first, 'Mark the place')
  expect(await first.studio.run('return workspace:GetAttribute("Unasked")')).toBe('true')
  expect(first.model.requests[0]?.tools?.map(({ name }) => name)).not.toContain('mcp__orvane__memory_write')
  await first.quit()

  // The first application has quit by now, and the second starts on the same folder, so what it
  // shows must have come from the disk.
  const again = await launchForTest({ dataFolder: first.dataFolder })
  ;({ page } = again)
  expect(await again.stack('getConsent')).toMatchObject({ operationalTelemetry: false })
  await openSettings(page, 'Usage')
  await page.getByRole('img', { name: 'Runs per day, split by model, 1 in total' }).waitFor()
  await button(page, 'Agent').click()
  await page.getByRole('switch', { name: 'Use memory', checked: false }).waitFor()
  // The button shows the permission in force, so the filter finds it only if the choice outlived
  // the restart.
  await button(page, 'Permissions').filter({ hasText: 'Run everything' }).click()
  await page.getByRole('menuitemradio', { name: 'Allowlist' }).click()
  await closeSettings(page)
  expect(await again.bridge('getChatAllowAll', '')).toBe(false)
  await page.keyboard.press('ControlOrMeta+j')
  await button(page, 'Show sidebar').waitFor()
})

test('auto keep and the choice of models reach the chat', async () => {
  const orvane = await launchForTest()
  const { page, model, bridge } = orvane
  // Two models that are neither the default nor the free one and that a local route does not
  // refuse: the first is chosen in the chat, the second is taken out of the picker.
  const [other, hidden] = BUILTIN_PICKER_MODELS.filter(
    ({ id }) => id !== DEFAULT_PICKER_MODEL && id !== FREE_PICKER_MODEL_ID && !gatewayRefusalForLocalRoute(id),
  )
  const offered = (label = '') => page.getByRole('option', { name: label })
  await bridge('connect')
  await openSettings(page, 'Agent')
  await toggle(page, 'Auto keep all').click()
  await page.getByRole('button', { name: /^Models in the picker/ }).click()
  await toggle(page, hidden?.label ?? '').click()
  await closeSettings(page)
  await page.getByRole('button', { name: /^Model/ }).click()
  // Has to come before the count below, which would also be 0 while the list is not yet drawn.
  await offered(other?.label).waitFor()
  expect(await offered(hidden?.label).count()).toBe(0)
  await offered(other?.label).click()
  await page.getByRole('listbox').waitFor({ state: 'hidden' })

  const edits = [{ old_string: 'COIN_VALUE = 5', new_string: 'COIN_VALUE = 6' }]
  const input = { target_file: 'game.ServerScriptService.CoinPickup', edits }
  model.script([{ calls: [{ name: 'mcp__orvane__edit_script', input }] }])
  // The run stops at the edit until somebody approves, and say returns only after the run, so both
  // must be under way together. Awaiting say first would never get as far as the click.
  await Promise.all([say(orvane, 'Pay more'), page.getByRole('button', { name: /^Approve/ }).click()])
  expect(model.requests[0]?.model).toBe(other?.id)
  await button(page, 'Send').waitFor()

  // The edit bar would come back if the edit had only been hidden.
  await openSettings(page, 'Agent')
  await toggle(page, 'Auto keep all').click()
  await page.getByRole('button', { name: /^Default model/ }).click()
  await page.getByRole('menuitemradio', { name: /^App default/ }).click()
  await closeSettings(page)
  expect(await button(page, 'Keep').count()).toBe(0)
  await page.keyboard.press('ControlOrMeta+n')
  // Only an empty chat has no log, so the message below cannot land in the old chat, which keeps
  // its chosen model.
  await page.getByRole('log').waitFor({ state: 'hidden' })
  await say(orvane, 'Hello')
  expect(model.requests.at(-1)?.model).toBe(DEFAULT_PICKER_MODEL)
})

test('a setting that the disk refuses shows its true state', async () => {
  const { page, dataFolder, log } = await launchForTest()
  // A folder in the place of the settings file makes the save fail.
  mkdirSync(join(dataFolder, 'memory-settings.json'))
  await openSettings(page, 'Agent')
  await toggle(page, 'Use memory').click()
  await expect.poll(() => log.join()).toContain('could not save setting')
  // The click asked for off. The switch must come back to on, because that is the value still in
  // force.
  await expect.poll(() => toggle(page, 'Use memory').isChecked()).toBe(true)
})

test('a note of the memory editor reaches the model, and the chat is exported as Markdown', async () => {
  const orvane = await launchForTest()
  const { page } = orvane
  await button(page, 'Project options').first().click()
  await page.getByRole('menuitem', { name: 'Memory' }).click()
  await button(page, 'New note in Everywhere').click()
  // The keys typed next go to whatever has the focus, so the menu must be gone altogether, even
  // one that is already hidden.
  await page.getByRole('menu', { includeHidden: true }).waitFor({ state: 'detached' })
  await page.keyboard.type('Door colour')
  await page.getByRole('textbox', { name: 'Description' }).fill('Doors are always teal')
  await page.getByRole('textbox', { name: 'Body' }).fill('Teal, never red.')
  await page.keyboard.press('ControlOrMeta+s')
  await page.getByRole('heading', { name: 'Door colour' }).waitFor()
  await page.keyboard.press('Escape')

  orvane.model.script([{ text: 'A **teal** door.' }])
  await say(orvane, 'Build a door')
  expect(JSON.stringify(orvane.model.requests[0])).toContain('Doors are always teal')

  await page.getByRole('button', { name: /^Chat options/ }).click()
  await page.getByRole('menuitem', { name: 'Export as Markdown' }).click()
  const said = await page.getByText('Chat saved as').innerText()
  // The message ends in the full path of the file, so what is left after its opening words can be
  // read from the disk.
  const path = said.replace('Chat saved as ', '')
  expect(basename(path)).toBe('orvane-chat-build-a-door.md')
  expect(readFileSync(path, 'utf8')).toMatch(
    /^# Build a door\n\n.+ · \d{4}-\d\d-\d\d\n\n## You\n\nBuild a door\n\n## Orvane\n\nA \*\*teal\*\* door\.\n$/,
  )
})
