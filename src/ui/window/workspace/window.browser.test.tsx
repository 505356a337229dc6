/*
 * Drives the whole app in a browser against a test bridge and checks what a person at the window
 * would notice: where the focus lands, which chat is shown and what a run leaves behind. Tests
 * usually start with `openWindow`, then act by mouse and keys. The bridge it hands back can push
 * events, play the part of a run and list the calls the app has made, through `asked`. Stored
 * preferences that a test needs are written before the app is rendered.
 */
import '../../base/tokens.css'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import type { ChatRecord } from '../../../shared/chats.ts'
import { sampleEdit } from '../../demo/sample-edit.ts'
import { accessibilityFindings } from '../../testing/accessibility-fixture.ts'
import { createTestBridge, DONE } from '../../testing/bridge-fixture.ts'
import { noteComposerKeystroke } from '../../transcript/review/typing-guard.ts'
import { App } from '../app.tsx'

// Viewport and storage outlive a test, so both are set anew. The height on the root element gives
// percentage heights further down something to refer to.
beforeEach(async () => {
  await page.viewport(1280, 800)
  localStorage.clear()
  document.documentElement.style.height = '100%'
})
// The bridges are globals, and without this the next test could still find those of the last one.
afterEach(() => {
  window.tesselyn = undefined
  window.stackBridge = undefined
})

const HOUR = 3_600_000
/**
 * The title doubles as the id, which is why `getChat('Coins')` works below. The one message names
 * the chat, so the text of the log tells which chat is open.
 */
const chat = (title: string, hoursAgo: number): ChatRecord => ({
  id: title,
  title,
  projectId: 'shop',
  projectName: 'Shop',
  createdAt: 0,
  updatedAt: Date.now() - hoursAgo * HOUR,
  messages: [{ id: `${title}-1`, role: 'user', text: `About the ${title}`, createdAt: 0 }],
})

/**
 * With ages of 1, 2 and 3 hours the order is Door, Coins, Pets, and the tests with digit keys
 * count on it. The wait for the message field keeps a test from acting while the app is still
 * loading.
 */
async function openWindow(chats = [chat('Door', 1), chat('Coins', 2), chat('Pets', 3)]) {
  const app = createTestBridge({
    address: 'stack=account',
    chats,
    projects: [{ id: 'shop', name: 'Shop', places: [], createdAt: 0, updatedAt: 1 }],
  })
  window.tesselyn = app.tesselyn
  window.stackBridge = app.stackBridge
  const view = await render(<App />)
  await expect.element(page.getByRole('textbox', { name: 'Message' })).toBeVisible()
  return { ...app, ...view }
}

/**
 * Without `exact`, `Coins` would also match `Chat options for Coins`.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const log = () => page.getByRole('log')
const press = (keys: string) => userEvent.keyboard(keys)

test('who asks for a new chat or a new project writes next', async () => {
  await openWindow()
  const field = page.getByRole('textbox', { name: 'Message' })
  await button('New chat').first().click()
  await expect.element(field).toHaveFocus()

  await button('Hide sidebar').click()
  await button('Show sidebar').click()
  await expect.element(field).toHaveFocus()
  // The focus is moved away by hand first. If it were still in the composer, the check after the
  // shortcut would pass even if nothing had moved it there.
  button('New project').element().focus()
  await press('{Control>}b{/Control}')
  await expect.element(field).toHaveFocus()
  await press('{Control>}b{/Control}')

  // Control stays down for both keys, so the request for a new chat follows at once on the one to
  // find, and the composer must have the last word.
  await press('{Control>}fn{/Control}')
  await expect.element(field).toHaveFocus()

  await button('New project').click()
  await expect.element(page.getByRole('textbox', { name: 'Project name' })).toHaveFocus()
  await press('Arena{Enter}')
  await expect.element(button('Arena')).toBeVisible()
  await expect.element(field).toHaveFocus()
})

test('what is typed after a press on the selected row or a deletion reaches the composer', async () => {
  await openWindow()
  const field = page.getByRole('textbox', { name: 'Message' })
  await button('New chat').last().click()
  await expect.element(field).toHaveFocus()
  // The second press falls on a row that is already selected. It changes no chat, yet the focus
  // still has to reach the composer.
  await button('Door').dblClick()
  await expect.element(field).toHaveFocus()

  // Door is open, so the first round deletes a chat in the background and the second the one on
  // screen. The focus is checked after the alert dialog has left the document, since an earlier
  // check could pass before the dialog hands the focus on.
  for (const title of ['Coins', 'Door']) {
    await button(`Chat options for ${title}`).click()
    await page.getByRole('menuitem', { name: 'Delete' }).click()
    await button('Delete').click()
    await expect.element(button(title)).not.toBeInTheDocument()
    await expect.poll(() => document.querySelector('[role=alertdialog]')).toBeNull()
    await expect.element(field).toHaveFocus()
  }
})

// The last column is what must have the focus first. For both deletions that is Cancel, so that a
// stray Enter deletes nothing. A title that ends in a question mark is looked up as an alert
// dialog, the other one as a plain dialog.
test.each([
  ['Chat options for Coins', 'Delete', 'Delete chat?', /^Cancel$/],
  ['Project options', 'Delete project', 'Delete project?', /^Cancel$/],
  ['Project options', 'Memory', 'Memory', /Close|New note/],
])('what a menu opens has the focus, by mouse and by keys: %s, %s', async (menu, choice, title, first) => {
  await openWindow()
  const dialog = () => page.getByRole(title.endsWith('?') ? 'alertdialog' : 'dialog', { name: title })
  const item = page.getByRole('menuitem', { name: choice, exact: true })
  // The item is hovered in both rounds, so that Enter has a highlighted item to act on.
  for (const choose of [() => item.click(), () => press('{Enter}')]) {
    await button(menu).click()
    await item.hover()
    await choose()
    await expect.element(dialog()).toBeVisible()
    // The menu gives the focus on only once it has faded away.
    await expect.poll(() => document.querySelector('[role=menu]')).toBeNull()
    // A button that shows only an icon has its name in `aria-label`; for others the text is the
    // fallback.
    await expect.poll(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent).toMatch(first)
    await press('{Escape}')
    await expect.element(button(menu)).toHaveFocus()
  }
})

// The palette is closed by Escape, by Enter, or by Control+F alone when no key comes before it.
// Typing starts once the palette is gone: if closing it gave the focus back to the composer, the
// letters would land there and the find field would stay empty.
test.each(['{Escape}', '{Enter}', ''])('the find bar keeps the focus while the palette closes (%s)', async (key) => {
  await openWindow()
  await button('Door').click()
  await press('{Control>}k{/Control}')
  await expect.element(page.getByRole('combobox', { name: 'Search chats' })).toHaveFocus()
  await press(`${key}{Control>}f{/Control}`)
  await expect.poll(() => document.querySelector('[role=dialog]')).toBeNull()
  await press('door')
  await expect.element(page.getByRole('textbox', { name: 'Find in chat' })).toHaveValue('door')
})

test('no shortcut takes the focus behind an open dialog', async () => {
  await openWindow()
  await button('New project').click()
  const name = page.getByRole('textbox', { name: 'Project name' })
  await expect.element(name).toHaveFocus()
  // Control with F, K and 1 stands for find, palette and first chat. If one of them took the
  // focus, `Obby` would not arrive in the name field. The Control+F after Escape shows that the
  // shortcut does work once the dialog is closed.
  await press('{Control>}fk1{/Control}Obby')
  await expect.element(name).toHaveValue('Obby')
  await press('{Escape}{Control>}f{/Control}')
  await expect.element(page.getByRole('textbox', { name: 'Find in chat' })).toHaveFocus()
})

test('every chat is a key away', async () => {
  await openWindow()
  await press('{Control>}2{/Control}')
  await expect.element(log()).toHaveTextContent('About the Coins')
  // There are three chats, and 9 leads to the last of them instead of to nothing.
  await press('{Control>}9{/Control}')
  await expect.element(log()).toHaveTextContent('About the Pets')
  await press('{Control>}[BracketLeft]{/Control}')
  await expect.element(log()).toHaveTextContent('About the Coins')
  await press('{Control>}n{/Control}')
  await expect.element(log()).not.toBeInTheDocument()

  // K is held for four key presses. The shortcut toggles the palette, so if each repeat counted,
  // an even number of toggles would leave it closed.
  await press('{Control>}{k>4/}{/Control}')
  await expect.element(page.getByRole('combobox', { name: 'Search chats' })).toHaveFocus()
  // The project name `shop` matches all three chats. A list that stops at its ends goes Door,
  // Coins, Door, Door, Coins, Pets, Pets; one that wraps around ends on Pets as well. Changing the
  // query with Backspace puts the selection back on the first match.
  await press('shop{ArrowDown}{ArrowUp}{ArrowUp}{ArrowDown}{ArrowDown}{ArrowDown}')
  await expect.element(page.getByRole('option', { selected: true })).toHaveTextContent('Pets')
  await press('{Backspace}')
  await expect.element(page.getByRole('option', { selected: true })).toHaveTextContent('Door')
  await press('{Enter}')
  await expect.element(log()).toHaveTextContent('About the Door')
  await expect.element(page.getByRole('textbox', { name: 'Message' })).toHaveFocus()
})

test('a search that ends in another chat leads to its composer', async () => {
  await openWindow()
  await button('Door').click()
  // The search term stays while the chat changes. `coins` is not in the text of Door, but once in
  // `About the Coins`, hence 1 of 1. Escape then has to lead to the composer of the chat now on
  // screen, not of the one where the search began.
  await press('{Control>}f{/Control}coins')
  await expect.element(page.getByText('No results')).toBeVisible()
  await press('{Control>}2{/Control}')
  await expect.element(page.getByText('1 of 1')).toBeVisible()
  await press('{Escape}')
  await expect.element(page.getByRole('textbox', { name: 'Message' })).toHaveFocus()
})

test('a key that writes is not taken from the composer', async () => {
  // Both shortcuts are a bare K, which is also a letter. In the composer the letter wins, and the
  // shell is told `null` for the second shortcut, so that K is not claimed there either.
  localStorage.setItem('tesselyn.keybindings', '{"newChat":"K","focusNeedsInput":"K"}')
  const { asked } = await openWindow()
  await button('Door').click()
  const message = page.getByRole('textbox', { name: 'Message' })
  await message.fill('loc')
  await press('k')
  await expect.element(message).toHaveValue('lock')
  expect(asked('shell:setFocusNeedsInputShortcut')).toEqual([{ accelerator: null }])
})

test('before the sign-in, the keyboard does not reach the chats', async () => {
  // The app is rendered here directly, because `openWindow` uses another address and waits for the
  // message field.
  const app = createTestBridge({ address: 'stack=signed-out', chats: [chat('Door', 1)] })
  Object.assign(window, { tesselyn: app.tesselyn, stackBridge: app.stackBridge })
  await render(<App />)
  await expect.element(button('Login with Roblox')).toBeVisible()
  // Control+K and Control+1 would open the palette and the first chat. The sign-in comes
  // afterwards, so that a palette opened unseen or a chat already asked for would show up in the
  // last two checks.
  await press('{Control>}k1{/Control}')
  const user = { user_id: 'u', roblox_user_id: '1', email: null, display_name: 'Ada', username: null, avatar_url: null }
  app.push('stack:authChanged', { status: 'signed-in', user, ephemeral: false, error: null })
  await expect.element(page.getByText('Loading your workspace')).toBeVisible()
  expect(page.getByRole('dialog').elements()).toEqual([])
  expect(app.asked('chat:get')).toEqual([])
})

test('a run that ends while another chat is on screen leaves its mark', async () => {
  const { run, asked } = await openWindow()
  await button('Coins').click()
  await page.getByRole('textbox', { name: 'Message' }).fill('Count them')
  await press('{Enter}')
  await expect.element(page.getByRole('img', { name: 'Running' })).toBeVisible()
  await button('Door').click()
  // The call is repeated until it no longer throws, as the run may not have begun when the other
  // chat is opened.
  await vi.waitFor(() => run().send({ type: 'assistant-text', text: 'Twelve coins.' }, DONE))
  await expect.element(page.getByRole('img', { name: 'Unread' })).toBeVisible()
  await button('Coins').click()
  await expect.element(log()).toHaveTextContent('Twelve coins.')
  await expect.element(page.getByRole('img', { name: 'Unread' })).not.toBeInTheDocument()
  // One report at the start, one when the run begins and one when it ends. Moving between chats
  // adds none.
  expect(asked('stack:setBusy')).toEqual([{ busy: false }, { busy: true }, { busy: false }])
})

test('what still waits to be sent goes out and is kept, although its chat is out of sight', async () => {
  const { run, answer, asked, tesselyn } = await openWindow()
  // The running turn does not take the second message in, so that message has to wait for a run of
  // its own.
  answer({ 'agent:injectMessage': () => ({ injected: false }) })
  await button('Coins').click()
  const write = async (text: string) => {
    await page.getByRole('textbox', { name: 'Message' }).fill(text)
    await press('{Enter}')
  }
  await write('Count them')
  await vi.waitFor(() => expect(asked('agent:run')).toHaveLength(1))
  await write('Then sort them')
  await button('Door').click()
  run().send(DONE)
  await vi.waitFor(() => expect(asked('agent:run')).toHaveLength(2))
  run().send({ type: 'assistant-text', text: 'Sorted.' }, DONE)
  await expect.element(page.getByRole('img', { name: 'Unread' })).toBeVisible()
  // `slice(1)` leaves out the message that the chat came with. The first run ends without text, so
  // both requests stand before the only answer.
  const stored = await tesselyn.getChat('Coins')
  expect(stored?.messages.slice(1).map(({ text }) => text)).toEqual(['Count them', 'Then sort them', 'Sorted.'])
})

test('a chat that is deleted sends nothing more, unless it stays', async () => {
  const { run, answer, asked, tesselyn } = await openWindow()
  // The deletion stays pending until this is called, and since only the reject function is kept,
  // it can end in nothing but a failure.
  let endDeletion = (_: unknown) => {}
  answer({
    'agent:injectMessage': () => ({ injected: false }),
    'chat:delete': () => new Promise((_, refuse) => (endDeletion = refuse)),
  })
  await button('Coins').click()
  for (const text of ['Count them', 'Then sort them']) {
    await page.getByRole('textbox', { name: 'Message' }).fill(text)
    await press('{Enter}')
  }
  await vi.waitFor(() => run().send({ type: 'assistant-text', text: 'One, two' }))
  await expect.element(log()).toHaveTextContent('One, two')
  await button('Chat options for Coins').click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await button('Delete').click()
  await vi.waitFor(() => expect(asked('chat:delete')).toHaveLength(1))
  // The run is over, and what follows from that has happened.
  await expect.element(button('Send')).toBeVisible()
  await vi.waitFor(async () => expect((await tesselyn.getChat('Coins'))?.messages.at(-1)?.text).toBe('Stopped'))
  // The first run has ended, yet the waiting message is held back as long as the deletion is
  // pending. When the deletion is refused, the chat stays and the message goes out as the second
  // run.
  expect(asked('agent:run')).toHaveLength(1)

  endDeletion(new Error('refused'))
  await vi.waitFor(() => expect(asked('agent:run')).toHaveLength(2))
})

test('the theme follows the system until one is chosen, and the title bar with it', async () => {
  localStorage.setItem('tesselyn.paletteDefaultIsInk', 'true')
  localStorage.setItem('tesselyn.palette', '"slate"')
  const { push, asked } = await openWindow()
  // The stored palette has already been replaced when the window is ready, before anything is
  // chosen.
  expect(localStorage.getItem('tesselyn.palette')).toBe('"graphite"')
  const { dataset } = document.documentElement
  // The same event is sent twice. With no theme chosen it turns the window dark; after the choice
  // of Light it must change nothing.
  push('shell:systemThemeChanged', 'dark')
  await vi.waitFor(() => expect(dataset.theme).toBe('dark'))
  await button('Customize').click()
  await button('Appearance').click()
  await button('Light').click()
  await button('Blue').click()
  push('shell:systemThemeChanged', 'dark')
  await vi.waitFor(() => expect(asked('shell:setTitleBarTheme').at(-1)).toEqual(['light', '#f3f3f5']))
  expect([dataset.theme, dataset.palette]).toEqual(['light', 'blue'])
  expect(localStorage.getItem('tesselyn.theme')).toBe('"light"')
})

test('a narrow window gives the rail the room of the sidebar, and takes it back', async () => {
  // At this width only one of the two columns fits beside the chat, so opening one puts the other
  // away.
  await page.viewport(900, 600)
  await openWindow()
  await button('Door').click()
  await button('Show plan & subagents').click()
  await expect.element(page.getByRole('region', { name: 'Subagents' })).toBeVisible()
  await expect.element(button('Coins')).not.toBeInTheDocument()
  // This separator disappears together with the rail. The focus must move on to the composer and
  // not be lost with it.
  page.getByRole('separator', { name: 'Right panel width' }).element().focus()
  await button('Show sidebar').click()
  await expect.element(button('Coins')).toBeVisible()
  await expect.element(page.getByRole('region', { name: 'Subagents' })).not.toBeInTheDocument()
  await expect.element(page.getByRole('textbox', { name: 'Message' })).toHaveFocus()
})

test('without room for the sidebar the chat gets the window, and the sidebar opens over it', async () => {
  await page.viewport(440, 320)
  const { container } = await openWindow()
  container.style.height = '100%'
  const chatWidth = () => page.getByRole('main').element().clientWidth
  // The window is 440 wide, and the chat keeps this width when the sidebar opens, so the sidebar
  // lies over it. Choosing a chat closes the sidebar, yet at 1280 it is back without a click:
  // closing it here does not count as collapsing it.
  expect(chatWidth()).toBe(440)
  await button('Show sidebar').click()
  expect(chatWidth()).toBe(440)
  await button('Coins').click()
  await expect.element(log()).toHaveTextContent('About the Coins')
  await expect.element(button('Pets')).not.toBeInTheDocument()
  await page.viewport(1280, 800)
  await expect.element(button('Pets')).toBeVisible()
})

/** The agent asks in the chat "Coins" whether it may change a script. */
async function openWindowWithCard() {
  const app = await openWindow()
  await button('Coins').click()
  await page.getByRole('textbox', { name: 'Message' }).fill('Count them')
  await press('{Enter}')
  // With `void` the callback returns undefined, so `waitFor` tries again after an error but does
  // not wait for what `ask` returns.
  await vi.waitFor(() => void app.run().ask('card', sampleEdit.review))
  await expect.element(button('Reject')).toBeVisible()
  // Long ago: keys answer no card while the user may still be typing.
  noteComposerKeystroke(0)
  return app
}

test('the keys that answer a card only end the renaming of a chat when they are pressed in its name field', async () => {
  const { asked } = await openWindowWithCard()
  for (const keys of ['{Escape}', '{Control>}{Enter}{/Control}']) {
    await button('Chat options for Coins').click()
    await page.getByRole('menuitem', { name: 'Rename' }).click()
    const name = page.getByRole('textbox', { name: 'Name' })
    await expect.element(name).toHaveFocus()
    await press(keys)
    await expect.element(name).not.toBeInTheDocument()
  }
  expect([...asked('agent:rejectReview'), ...asked('agent:approveReview')]).toEqual([])
  // The name field is gone, and the same key now rejects the card. This shows that the card could
  // be answered all along and that the empty list above has its reason in the field.
  await press('{Escape}')
  await expect.poll(() => asked('agent:rejectReview')).toHaveLength(1)
})

test.each(['Show sidebar', 'Show plan & subagents'])(
  'Escape closes what lies over the chat and rejects no card (%s)',
  async (name) => {
    const { asked } = await openWindowWithCard()
    await page.viewport(440, 320)
    await button(name).click()
    // The first Escape is used up by the panel that lies over the chat; the second one reaches the
    // card.
    await press('{Escape}')
    await expect.element(button(name)).toBeVisible()
    expect(asked('agent:rejectReview')).toEqual([])
    await press('{Escape}')
    await expect.poll(() => asked('agent:rejectReview')).toHaveLength(1)
  },
)

test('the columns are moved by keyboard, too, and stay as they were left', async () => {
  const first = await openWindow()
  const line = page.getByRole('separator', { name: 'Sidebar width' })
  line.element().focus()
  // Two steps right and one left make one step right. Ten more end at 380. The storage is not
  // cleared between the two windows, so the second must read the width back.
  await press('{ArrowRight}{ArrowRight}{ArrowLeft}')
  await expect.element(line).toHaveAttribute('aria-valuenow', '284')
  for (let left = 10; left > 0; left -= 1) await press('{ArrowRight}')
  await expect.element(line).toHaveAttribute('aria-valuenow', '380')
  await first.unmount()
  await openWindow()
  await expect.element(line).toHaveAttribute('aria-valuenow', '380')
})

test.each(['dark', 'light'])('nobody is shut out, %s', async (theme) => {
  localStorage.setItem('tesselyn.appearanceMigrated', 'true')
  localStorage.setItem('tesselyn.appearance', `"${theme}"`)
  await openWindow()
  // Three stages are checked: the plain window, a chat with rail and find bar, and the palette
  // above them. The first two run all rules over the whole body.
  expect(await accessibilityFindings('body', { allRules: true })).toEqual([])
  await button('Door').click()
  await button('Show plan & subagents').click()
  await press('{Control>}f{/Control}door')
  expect(await accessibilityFindings('body', { allRules: true })).toEqual([])
  await press('{Escape}{Control>}k{/Control}')
  await expect.element(page.getByRole('listbox')).toBeVisible()
  expect(await accessibilityFindings()).toEqual([])
})
