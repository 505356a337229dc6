/*
 * Drives the account features through a whole app window in the browser. A test usually creates
 * the window, replaces bridge answers by channel name, shows the app and then works it by role and
 * visible text. Pushed events stand for news from the other side of the bridge, and the recorded
 * calls show what the interface asked for. Answers that the first render depends on have to be set
 * before show. The release note parser alone is tested without a window.
 */
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { openFeedback } from '../base/feedback-event.ts'
import { writePref } from '../base/prefs.ts'
import { accessibilityFindings } from '../testing/accessibility-fixture.ts'
import { button, createWindow, fail } from '../testing/window-fixture.tsx'
import { parseBody } from './whats-new.ts'

test('an account that cannot be reached is retried, and a refused session asks to sign in', async () => {
  const app = createWindow()
  // Taken before the channel is made to fail, so that the second half can answer with a complete
  // account in which only authRequired differs.
  const account = await app.stackBridge.getAccount()
  app.answer({ 'stack:getAccount': fail, 'stack:syncIdentity': fail })
  await app.show()
  await button('Customize').click()
  await expect.element(page.getByText("Can't reach Orvane right now.")).toBeVisible()
  window.dispatchEvent(new Event('focus'))
  // One identity sync is on record right after the focus event. The total of 2 at the end
  // therefore leaves room for just one more, however many clicks come between.
  expect(app.asked('stack:syncIdentity')).toHaveLength(1)

  app.answer({ 'stack:getAccount': () => ({ ...account, authRequired: true }) })
  await button('Retry').click()
  await button('Sign in').click()
  // Retry has to send both flags; the last request is the one that counts, as opening the page has
  // already made others.
  expect(app.asked('stack:getAccount').at(-1)).toEqual({ refresh: true, force: true })
  expect([app.asked('stack:syncIdentity').length, app.asked('stack:signIn').length]).toEqual([2, 1])
})

// Guards against a loop: a refused request refreshes the token, the refresh announces a new auth
// state, and a page that reloads on each announcement would ask again and be refused again.
test('the token refresh that follows a refused account request does not start another request', async () => {
  const app = createWindow()
  const [account, auth] = [await app.stackBridge.getAccount(), await app.stackBridge.getAuthState()]
  app.answer({ 'stack:syncIdentity': fail })
  await app.show()
  await button('Customize').click()
  await expect.element(button('Manage account')).toBeVisible()

  const answers = vi.fn(() => {
    // The copy has equal contents but is a new object, and it is pushed before the answer returns.
    // Code that compares only object identity would take it for a change and send a second
    // request.
    app.push('stack:authChanged', { ...auth })
    return { ...account, authRequired: true as const }
  })
  app.answer({ 'stack:getAccount': answers })
  await button('Refresh').click()
  await expect.element(button('Sign in')).toBeVisible()
  // Another awaited click before the count gives a stray request time to be recorded. It also
  // shows that the account stays usable next to the sign-in request.
  await button('Manage account').click()
  expect(answers).toHaveBeenCalledOnce()
})

// An empty list gives a length of 0 and leaves the extra sentence out; one chat is enough to add
// it.
test.each([
  [[], false],
  [['chat'], true],
])('signing out while %j are at work: the question names the run: %s', async (running, isNamed) => {
  const app = createWindow()
  app.answer({ 'agent:listRunningChats': () => running })
  await app.show()
  await button('Customize').click()
  await button('Sign out').click()
  const question = page.getByRole('alertdialog')
  await expect.element(question).toHaveTextContent('You will need to log in with Roblox again')
  if (isNamed) await expect.element(question).toHaveTextContent('Signing out now stops the current run.')
  else await expect.element(question).not.toHaveTextContent('stops the current run')
})

// The same error reaches the window twice, in the pushed auth state and in the answer to the
// click, and may be shown only once.
test('a sign-in that cannot start says so once', async () => {
  const app = createWindow()
  const error = 'Could not start signing in. Try again.'
  app.answer({ 'stack:signIn': () => ({ ok: false, message: error }) })
  await app.show()
  // The window has to be drawn before the push, so that the pushed state follows the initial one
  // instead of racing with it.
  await expect.element(button('Customize')).toBeVisible()
  app.push('stack:authChanged', { status: 'signed-out', user: null, ephemeral: false, error })
  await button('Login with Roblox').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent(error)
  expect(page.getByText(error).elements()).toHaveLength(1)
})

test('feedback that is refused keeps its note, and the chat goes along only on request', async () => {
  const app = createWindow()
  app.answer({ 'stack:submitFeedback': () => ({ ok: false, message: 'Sign in to send feedback.' }) })
  await app.show()
  openFeedback({ rating: 'down', chatId: 'c', modelId: 'm' })
  // The dialog opens with this rating already chosen, so the click takes it back. That is why the
  // request below holds a rating of null, not "down".
  await button('Not good').click()
  const note = page.getByRole('textbox', { name: 'Feedback' })
  // Blanks alone don't count as a note.
  await note.fill('  ')
  await expect.element(page.getByRole('dialog').getByRole('button', { name: 'Send' })).toBeDisabled()

  await note.fill('Slow')
  await userEvent.keyboard('{Control>}{Enter}{/Control}')
  await expect.element(page.getByRole('alert')).toHaveTextContent('Sign in to send feedback.')
  await expect.element(note).toHaveValue('Slow')
  // The chat id given on opening is not enough to send the chat: the transcript is null and the
  // chat was never even fetched. The model id goes along without being asked for.
  expect(app.asked('stack:submitFeedback')).toEqual([{ rating: null, message: 'Slow', transcript: null, model: 'm' }])
  expect(app.asked('chat:get')).toEqual([])
  expect(await accessibilityFindings('[role=dialog]', { allRules: true })).toEqual([])
})

test('release notes are marked as new for one opening, and leave with Escape or a new chat', async () => {
  const app = createWindow()
  const { entries } = await app.stackBridge.getChangelog()
  app.answer({ 'stack:getChangelog': () => ({ entries, fetchedAtMs: 0, stale: false }) })
  // With the mark set to the second entry's own time, only the first entry counts as new, hence "1
  // new" on the button.
  writePref('whatsNewSeenAt', entries[1]?.published_at_ms)
  await app.show()
  const marks = page.getByText('New', { exact: true })
  await button("What's new 1 new").click()
  await expect.element(button("What's new")).toBeVisible()
  // Opening clears the count on the button at once, but the mark in the list lasts until the notes
  // are closed. The second opening below finds none.
  expect(marks.elements()).toHaveLength(1)
  await userEvent.keyboard('{Escape}')
  await expect.element(page.getByRole('textbox', { name: 'Message' })).toHaveFocus()

  await button("What's new").click()
  await expect.element(page.getByRole('heading', { name: entries[0]?.title })).toBeVisible()
  expect(marks.elements()).toHaveLength(0)
  await button('New chat').click()
  await expect.element(page.getByRole('textbox', { name: 'Message' })).toHaveFocus()
})

// A marker needs a space and some text after it. "- a " and "  *   b" share a list although their
// markers differ, and the blank line makes "- c" start another. "-d" has no space and "- " has no
// text, so both become paragraphs, each line its own.
test('a release note has paragraphs and lists, and no other markup', () => {
  expect(parseBody('- a \n  *   b\n\n- c\n-d\n- ')).toEqual([
    { kind: 'ul', items: ['a', 'b'] },
    { kind: 'ul', items: ['c'] },
    { kind: 'p', text: '-d' },
    { kind: 'p', text: '-' },
  ])
})

test('a dismissed banner comes back only when it is critical', async () => {
  const app = createWindow({ address: 'stack=account&banner=warning' })
  const notice = await app.stackBridge.getOpsNotice()
  await app.show()
  await page.getByRole('alert').getByRole('button', { name: 'Dismiss' }).click()
  await expect.element(page.getByRole('alert')).not.toBeInTheDocument()
  // Only the level changes, so this is still the banner that was dismissed; being critical brings
  // it back and takes away its Dismiss button.
  app.push('stack:opsNotice', { ...notice, banner: notice.banner && { ...notice.banner, level: 'critical' } })
  await expect.element(page.getByRole('alert')).toBeVisible()
  await expect.element(page.getByRole('alert').getByRole('button', { name: 'Dismiss' })).not.toBeInTheDocument()
})

test('a new page takes two clicks, also after a refusal, and comes before a new application', async () => {
  const app = createWindow({ address: 'stack=app-restart' })
  const statuses = await app.stackBridge.getUpdateStatus()
  await app.show()
  await button('Restart to update 0.2.0').click()
  expect(app.asked('stack:restartToUpdate')).toHaveLength(1)

  // The application's status is left as it was, so both updates are ready at once and the button
  // has to offer the page first.
  app.push('stack:updateStatus', { ...statuses, renderer: { state: 'ready', bundleVersion: 'b2', error: null } })
  await button('Update available Reload').click()
  // The first click only changes the label to ask for confirmation. After the second is refused,
  // the button is back at its first step, so another try takes two clicks again.
  expect(app.asked('stack:applyRendererUpdate')).toEqual([])
  await button('Update available Confirm reload').click()
  await expect.element(page.getByText('Could not apply the update right now.')).toBeVisible()
  await expect.element(button('Update available Reload')).toBeVisible()
})
