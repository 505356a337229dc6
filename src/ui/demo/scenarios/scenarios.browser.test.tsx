/*
 * Plays demonstrations in a real browser, through the rendered window and its buttons. `send`
 * wires the demo application to `window.tesselyn`, renders the app, types a message and returns
 * `playOn`, which moves the clock until the run needs the user or is over. Tests alternate between
 * `playOn` and clicks, then read the page.
 */
import '../../base/tokens.css'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { createBridges } from '../../../bridge/bridge.ts'
import { App } from '../../window/app.tsx'
import { type DemoName, readDemoSettings } from '../address.ts'
import { createDemoApplication } from '../application.ts'
import { seededChats } from '../seeds.ts'

beforeEach(() => {
  // Just these three are faked, so other browser timing stays real. `shouldAdvanceTime` also moves
  // the fake clock along with real time, so a wait can end between two calls of `playOn`.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true })
  localStorage.setItem('tesselyn.hasOnboarded', 'true')
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  window.tesselyn = undefined
  localStorage.clear()
})

/** Opens the window at this address and sends a message. `playOn` lets time pass until the run waits or ends. */
async function send(address: string, message: string) {
  const settings = readDemoSettings(new URLSearchParams(address))
  const { raw } = createDemoApplication({ settings, chats: seededChats(settings) })
  const { tesselyn } = createBridges(raw, { arguments: [], platform: 'win32' })
  window.tesselyn = tesselyn
  let latest = ''
  tesselyn.onAgentEvent(({ event }) => {
    latest = event.type
  })
  await render(<App />)
  await page.getByRole('textbox', { name: 'Message' }).fill(message)
  await userEvent.keyboard('{Enter}')
  // The first event proves that the message reached a run, so `playOn` has something to advance.
  await expect.poll(() => latest).not.toBe('')

  return async function playOn() {
    // Advances before it checks: after a click, `latest` may still hold the `review-requested`
    // that was just answered, and checking first would return at once.
    do await vi.advanceTimersByTimeAsync(1000)
    while (!['review-requested', 'done', 'error'].includes(latest))
    return latest
  }
}

// The buttons are pressed in order, one for each review the run stops at. Arena, for example,
// stops for its plan ("Build"), then for an edit ("Approve").
test.each<[DemoName, string[], string]>([
  ['tycoon', [], 'Keep cash per player'],
  ['fix', [], 'The shop works again.'],
  ['review', ['Approve'], 'upgrades take effect at once'],
  ['subagents', [], 'The shop uses two remotes'],
  ['launch', [], 'Add a coin leaderboard'],
  ['shopbug', ['Approve'], '0 coins and one Sword'],
  ['arena', ['Build', 'Approve'], 'fell after 31.4 seconds'],
  ['launch6', ['Build', 'Approve'], 'Add a reward chest'],
])('the page plays "%s" to its end without an error', async (demo, buttons, ending) => {
  const logError = vi.spyOn(console, 'error')
  const playOn = await send(`mock=demo&demo=${demo}`, 'Show me')
  for (const name of buttons) {
    expect(await playOn()).toBe('review-requested')
    await page
      .getByRole('button', { name: new RegExp(`^${name}`) })
      .first()
      .click()
  }
  expect(await playOn()).toBe('done')
  await expect.element(page.getByRole('main')).toHaveTextContent(ending)
  await expect.element(page.getByRole('button', { name: 'Stop', exact: true })).not.toBeInTheDocument()
  // Comparing the calls themselves, not their number, puts the logged messages into the failure
  // report.
  expect(logError.mock.calls).toEqual([])
})

test('a call that waits on its card reads "Waiting for you", without an orb', async () => {
  const playOn = await send('mock=empty', 'bossnight')
  await playOn()
  await expect.element(page.getByRole('log')).toHaveTextContent('Waiting for you')
  await expect.element(page.getByRole('log')).not.toHaveTextContent('Asking')
  expect(page.getByRole('log').element().querySelector('canvas')).toBeNull()
})

test('the reply to feedback on a plan stands below that feedback', async () => {
  const playOn = await send('mock=empty', 'writeplan')
  await playOn()
  await page.getByRole('textbox', { name: 'Message' }).fill('Make it smaller')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('log')).toHaveTextContent('Make it smaller')
  expect(await playOn()).toBe('done')
  // Text content follows document order, so this pattern matches only when the reply comes after
  // the feedback.
  await expect.element(page.getByRole('log')).toHaveTextContent(/Make it smaller.*I'll revise the plan with you\./)
})
