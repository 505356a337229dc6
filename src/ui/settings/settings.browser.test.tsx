/*
 * Drives the settings dialog in a browser page the way a user would, finding controls by role and
 * name. Each test makes a window with `createWindow`, swaps what single channels answer through
 * `app.answer`, and reads back the calls made on a channel through `app.asked`. `openTab` is the
 * usual way in and returns the app, so that answers can change while the tab is open. Answers and
 * preferences that must hold from the first render are set before the window is shown.
 */
import { expect, onTestFinished, test } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { readKeybindings } from '../base/keybindings.ts'
import { readPref, writePref } from '../base/prefs.ts'
import { openSettingsTab } from '../base/settings-events.ts'
import { BLENDER_STATES } from '../demo/samples.ts'
import { accessibilityFindings } from '../testing/accessibility-fixture.ts'
import { button, createWindow, fail } from '../testing/window-fixture.tsx'

const toggle = (name: string) => page.getByRole('switch', { name })
const option = (name: string) => page.getByRole('menuitemradio', { name })

/**
 * A test that needs its own answers first passes its app in, otherwise a new window is made.
 * Waiting for the dialog that is named after the tab keeps later lookups from running against the
 * tab shown before it.
 */
async function openTab(tab: string, app = createWindow()) {
  await app.show()
  await button('Customize').click()
  await button(tab).click()
  await expect.element(page.getByRole('dialog', { name: tab })).toBeVisible()
  return app
}

test('window events open the settings on their tab, also without a sidebar, and they reopen on the first', async () => {
  await createWindow().show()
  await button('Hide sidebar').click()
  // The raw event is dispatched instead of calling a helper, so this test also pins its name and
  // the shape of its detail.
  const ask = (tab: string) => window.dispatchEvent(new CustomEvent('tesselyn:open-settings-tab', { detail: { tab } }))
  ask('usage')
  await expect.element(page.getByRole('dialog', { name: 'Usage' })).toBeVisible()

  // Escape undoes one layer at a time: the first press leaves the feedback and gives the focus
  // back to its button, the second closes the settings.
  await button('Send feedback').click()
  await expect.element(page.getByRole('textbox', { name: 'Feedback' })).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(button('Send feedback')).toHaveFocus()
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()

  ask('agent')
  await expect.element(page.getByRole('dialog', { name: 'Account' })).toBeVisible()
})

test.each([
  ['as the main process tells it', {}],
  ['as it was, when the main process tells nothing', { 'agent:getChatAllowAll': fail }],
])('a policy that could not be narrowed shows %s', async (_, answers) => {
  const app = await openTab('Agent')
  await button('Permissions').click()
  await option('Run everything').click()
  // The wide policy has to be in force before the narrowing fails, or the last check would prove
  // nothing.
  await expect.poll(() => app.tesselyn.getChatAllowAll('')).toBe(true)

  // The answers of the row are spread last. The first row thus fails only the setter, the second
  // also the getter that could tell which policy still holds.
  app.answer({ 'agent:setChatAllowAll': fail, ...answers })
  await button('Permissions').click()
  await option('Allowlist').click()
  // One report is expected in both rows, also where two channels fail. Waiting for it first means
  // that the button is read after the failure was noticed.
  await expect.poll(() => app.asked('stack:reportRendererError')).toHaveLength(1)
  await expect.element(button('Permissions')).toHaveTextContent('Run everything')
})

test.each([
  ['Agent', 'Use memory', 'agent:setMemoryEnabled'],
  ['Advanced', 'Help improve Orvane', 'stack:setConsent'],
] as const)('%s: "%s" returns when the call fails', async (tab, name, channel) => {
  const app = await openTab(tab)
  // Replaced by the real reject function once the channel is called.
  let reject: (cause: Error) => void = fail
  app.answer({
    // The promise stays pending until the test rejects it. That leaves time to see the switch go
    // off at once, before the refusal brings it back.
    [channel]: () =>
      new Promise((_, rejectCall) => {
        reject = rejectCall
      }),
  })
  await toggle(name).click()
  await expect.element(toggle(name)).not.toBeChecked()
  reject(new Error('refused'))
  await expect.element(toggle(name)).toBeChecked()
})

test('on Windows the settings say at once where Claude Code and Codex can be served', async () => {
  const app = await openTab('Agent')
  await expect.element(page.getByText(/^On macOS, Claude Code and Codex/)).toBeVisible()
  // By the time the text is visible, no status has been asked for: the message does not wait for
  // an answer.
  expect(app.asked('agent:getExternalMcp')).toEqual([])
})

test('the last model in the picker stays on', async () => {
  await openTab('Agent')
  await button(/^Models in the picker/).click()
  // All models have to start switched on. With six switches, five are clicked off and the button
  // then reads "1 of 6".
  const [last, ...others] = page.getByRole('region', { name: 'Models' }).getByRole('switch').all()
  for (const other of others) await other.click()
  await expect.element(button(`Models in the picker 1 of ${others.length + 1}`)).toBeVisible()
  expect(last?.element()).toHaveAttribute('aria-disabled', 'true')
  // The lock belongs to being the only one left, not to that model: a second model switched on
  // lifts it.
  await others[0]?.click()
  expect(last?.element()).not.toHaveAttribute('aria-disabled', 'true')
})

test('3D modeling is removed, downloaded, cancelled and offered again', async () => {
  const app = await openTab('Agent')
  await button('Remove').click()
  // The state is a fixed sample, so a click does not move it. Each step has to set the sample that
  // the next read is to find.
  app.answer({ 'blender:state': () => BLENDER_STATES.downloading })
  await button('Download').click()
  await expect.element(page.getByRole('progressbar', { name: '3D modeling download' })).toBeVisible()
  await button('Cancel').click()
  app.answer({ 'blender:state': () => BLENDER_STATES.cancelled })
  await expect.element(button('Resume')).toBeVisible()
})

test('a recording takes every key, and holds the global shortcut back meanwhile', async () => {
  const app = await openTab('Advanced')
  // The accelerator sent last. Null means that the shortcut was released, undefined that nothing
  // was ever sent.
  const globalShortcut = () => app.asked('shell:setFocusNeedsInputShortcut').at(-1)?.accelerator
  await button(/^Focus chat needing input/).click()
  expect(globalShortcut()).toBeNull()
  // Neither Shift alone nor a bare F5 is taken as a binding. Escape ends the recording, and the
  // unchanged accelerator is registered again.
  await userEvent.keyboard('{Shift}{F5}{Escape}')
  expect(globalShortcut()).toBe('CommandOrControl+Shift+A')

  // Escape has left the settings open, and the focus on the same button.
  await userEvent.keyboard('{Enter}{Control>}k{/Control}')
  expect([readKeybindings().focusNeedsInput, globalShortcut()]).toEqual(['Mod+K', 'CommandOrControl+K'])
  // The recorded keys must not also open the chat search.
  await expect.element(page.getByRole('dialog', { name: 'Search chats' })).not.toBeInTheDocument()

  await button('Reset shortcuts').click()
  await expect.poll(globalShortcut).toBe('CommandOrControl+Shift+A')
})

test.each([
  [1280, 800],
  [800, 600],
  [500, 600],
])('who is asked for a key finds its field in sight and can type, in %i × %i pixels', async (width, height) => {
  await page.viewport(width, height)
  // The viewport outlasts the test, so it is set back even when an expectation fails.
  onTestFinished(() => page.viewport(1280, 800))
  const app = createWindow()
  // The default answers are read before they are replaced, because the new ones are built from
  // them.
  const [info, consent] = await Promise.all([app.stackBridge.getInfo(), app.stackBridge.getConsent()])
  // Does nothing until the consent is asked for. From then on it releases that answer, so the test
  // decides when the rest of the tab fills in.
  let tellConsent = () => {}
  app.answer({
    'stack:getInfo': () => ({ ...info, isPackaged: true, mode: 'local' }),
    'stack:getConsent': () => new Promise((resolve) => (tellConsent = () => resolve(consent))),
    'settings:getApiKeyStatus': () => ({ hasStoredKey: true, envKeyActive: true }),
  })
  await app.show()
  openSettingsTab('advanced')
  const field = page.getByLabelText('OpenRouter API key')
  await expect.element(field).toHaveFocus()
  // What stands above the field is not all there yet.
  tellConsent()
  await expect.element(toggle('Help improve Orvane')).toBeInTheDocument()
  // A ratio of 1 asks for the whole field to be in view, not just an edge of it.
  await expect.element(field).toBeInViewport({ ratio: 1 })
})

test('a key that is refused stays in the field', async () => {
  const app = await openTab('Advanced')
  // The refusal is an ordinary answer with `ok: false`, not a rejected call.
  app.answer({ 'settings:setApiKey': () => ({ ok: false, error: 'Could not save the key: disk full' }) })
  const field = page.getByLabelText('OpenRouter API key')
  await field.fill('sk-or-1')
  await button('Save').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('disk full')
  await expect.element(field).toHaveValue('sk-or-1')
})

test('a packaged build with a backend offers neither a key nor the development switches', async () => {
  const app = createWindow()
  const info = await app.stackBridge.getInfo()
  app.answer({ 'stack:getInfo': () => ({ ...info, isPackaged: true }) })
  await openTab('Advanced', app)
  const sections = page.getByRole('dialog').getByRole('heading', { level: 3 }).elements()
  // The whole list of headings is compared, so one section too many fails as well as one missing.
  expect(sections.map(({ textContent }) => textContent)).toEqual(['About', 'Keyboard shortcuts'])
})

test('usage that cannot be loaded says so, but a range that was seen before stays', async () => {
  const app = await openTab('Usage')
  await expect.element(page.getByText('lines edited in the last 30 days')).toBeVisible()
  // Only calls from here on fail. "Today" was never loaded and has nothing to show, while "30
  // days" still has its stored summary.
  app.answer({ 'usage:get': fail })
  await page.getByRole('tab', { name: 'Today' }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Usage could not be loaded.')
  await page.getByRole('tab', { name: '30 days' }).click()
  await expect.element(page.getByText('lines edited in the last 30 days')).toBeVisible()
})

test('the feedback banner comes with the third chat and rests for 120 days once it is answered', async () => {
  const chats = ['a', 'b', 'c'].map((id) => ({
    ...{ id, title: id, projectId: 'shop', projectName: 'Shop', createdAt: 0, updatedAt: 0 },
    messages: [{ id, role: 'user', text: id, createdAt: 0 }],
  }))
  await openTab('Account', createWindow({ chats }))
  await button('Give feedback').click()
  await button('Cancel').click()
  // The difference is turned into days of 86,400,000 ms. `toBeCloseTo` allows 0.005 days by
  // default, about seven minutes, so the time the test itself takes does not matter.
  expect((readPref('feedbackBannerNextAt', 0) - Date.now()) / 86_400_000).toBeCloseTo(120)
  await expect.element(button('Give feedback')).not.toBeInTheDocument()
})

test.each(['dark', 'light'])('every tab passes all accessibility rules, %s', async (theme) => {
  const app = createWindow()
  // Written before the window is shown, so that the first render already has the theme.
  writePref('theme', theme)
  await openTab('Account', app)
  for (const tab of ['Account', 'Agent', 'Usage', 'Appearance', 'Advanced']) {
    await button(tab).click()
    await expect.element(page.getByRole('dialog', { name: tab })).toBeVisible()
    // A soft expectation lets the loop go on, so one run lists the findings of all five tabs, each
    // under its name.
    expect.soft(await accessibilityFindings('[role=dialog]', { allRules: true }), tab).toEqual([])
  }
})
