/*
 * Walks through both set-up flows in a browser, against a fixture window that can answer bridge
 * calls, push events and tell what was asked. The first test takes the step-by-step screens in
 * both themes, through a failed sign-in and an account with no Roblox link; the second answers the
 * conversation from the keyboard. Both read the auth state before the window is shown, because
 * they push it back later to complete the sign-in.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { readPref, writePref } from '../base/prefs.ts'
import { accessibilityFindings } from '../testing/accessibility-fixture.ts'
import { button, createWindow } from '../testing/window-fixture.tsx'

/**
 * A soft expectation records its failure and lets the test go on, so one run gathers the findings
 * of several screens.
 */
const expectAccessible = async () => expect.soft(await accessibilityFindings('body', { allRules: true })).toEqual([])

test.each(['dark', 'light'])('the set-up is shown again, up to a Roblox account that is linked, %s', async (theme) => {
  const app = createWindow()
  const linked = await app.stackBridge.getAuthState()
  writePref('theme', theme)
  // Starts with everything allowed, so that the `false` expected after "Done" proves a change.
  writePref('defaultRunMode', { allowAll: true })
  await app.show()
  await button('Customize').click()
  await button('Advanced').click()
  await button('Show onboarding again').click()
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  await expect.element(button('Done')).toBeVisible()
  await expectAccessible()

  await button('Done').click()
  await expect.element(page.getByRole('radio', { name: 'Ask first' })).toBeChecked()
  await expect.poll(() => app.tesselyn.getChatAllowAll('')).toBe(false)
  await expectAccessible()

  await button('Not now').click()
  // The bridge's message is 101 characters long, and the alert is expected to show the general
  // wording in its place.
  app.answer({ 'stack:signIn': () => ({ ok: false, message: 'x'.repeat(101) }) })
  await button('Login with Roblox').click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('Something went wrong signing in.')
  await expectAccessible()
  // The fallback is null, so `false` means that the preference was really written.
  expect(readPref('welcomeSetupSeen', null)).toBe(false)

  // Signed in, but without a Roblox id: this leads to the screen that asks to reconnect.
  app.push('stack:authChanged', { ...linked, user: linked.user && { ...linked.user, roblox_user_id: null } })
  await button('Reconnect Roblox').click()
  expect([app.asked('stack:startAccountPortal'), app.asked('stack:syncIdentity').length]).toEqual([
    [{ mode: 'roblox' }],
    2,
  ])
  await expectAccessible()

  app.push('stack:authChanged', linked)
  await expect.element(page.getByText('Welcome back, Robin')).toBeVisible()
  expect(readPref('welcomeSetupSeen', null)).toBe(true)
  // Both lists are sorted, so the order of the reports is left open, but a missing or repeated one
  // fails.
  expect(
    app
      .asked('stack:reportOnboarding')
      .map(({ action, step }) => step ?? action)
      .sort(),
  ).toEqual(
    [
      ...['started', 'launch', 'connect', 'setup_viewed'],
      ...['auth_started', 'auth_completed', 'roblox_prompted', 'roblox_linked'],
    ].sort(),
  )
})

test('the conversational set-up is answered by keyboard and applies what is picked', async () => {
  // With reduced motion the orb does not pause.
  const ask = matchMedia.bind(window)
  // Queries that mention motion are asked as `all`, which matches; the others pass unchanged.
  // `ask` is bound before the spy is set, or the mock would call itself.
  const media = vi
    .spyOn(window, 'matchMedia')
    .mockImplementation((query) => ask(query.includes('motion') ? 'all' : query))
  onTestFinished(() => media.mockRestore())
  const app = createWindow()
  const signedIn = await app.stackBridge.getAuthState()
  await app.show()
  await button('Customize').click()
  await button('Advanced').click()
  await button('Start chat onboarding').click()
  await expect.element(page.getByRole('radio', { name: 'Ink', exact: true })).toHaveFocus()
  await expectAccessible()
  // The arrow moves from Ink to Blue, two tabs reach "Continue", and Enter confirms.
  await userEvent.keyboard('{ArrowRight}{Tab}{Tab}{Enter}')
  await expect.element(page.getByText('Blue, Auto')).toBeVisible()
  await expect.element(button(/^Ask first/)).toHaveFocus()
  // One tab from "Ask first" lands on "Accept edits", hence the single `edit` permission at the
  // end.
  await userEvent.keyboard('{Tab}{Enter}')
  await expect.element(button('Login with Roblox')).toHaveFocus()
  // Signing in cannot be skipped.
  await userEvent.keyboard('{Escape}')
  app.push('stack:authChanged', signedIn)
  await expect.element(button('Start building')).toHaveFocus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
  expect(await app.tesselyn.listChatPermissions('')).toEqual(['edit'])
})
