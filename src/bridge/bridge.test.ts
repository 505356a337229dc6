/*
 * Tests the bridges from the page's side, mostly against a shell in memory instead of a real
 * window. Handlers that echo their arguments show what crosses the wire, pushes sent through the
 * page show what subscribers receive, and failing or absent handlers show how errors arrive. The
 * version test needs no traffic and uses a wire that does nothing.
 */
import { expect, test, vi } from 'vitest'
import { createMemoryShell } from '../platform/memory/shell.ts'
import { createBridges } from './bridge.ts'

/** A window whose main process answers each of these channels with the arguments that arrived. */
function openWindow(...channels: string[]) {
  const shell = createMemoryShell()
  // The sender is dropped and the rest comes back as an array, so `[{…}]` below means one argument
  // and `[]` means none.
  for (const channel of channels) shell.channels.handle(channel, (_from, ...args) => args)
  const { page } = shell.desktop.openWindow()
  return { shell, page, ...page.bridges }
}

test('parameters travel under their own names, those left out as absent fields', async () => {
  const { tesselyn } = openWindow('agent:run', 'agent:approveReview', 'chat:create', 'agent:connect')
  // `toEqual` treats a field that is undefined like one that is absent, so the eleven parameters
  // left out need no mention.
  expect(await tesselyn.run('Add a door', 'm', 'agent')).toEqual([{ task: 'Add a door', model: 'm', mode: 'agent' }])
  expect(await tesselyn.approveReview('t1')).toEqual([{ toolUseID: 't1' }])
  expect(await tesselyn.approveReview('t1', { alwaysAllow: true })).toEqual([{ toolUseID: 't1', alwaysAllow: true }])
  const chat = { projectId: 'p', projectName: 'P' }
  expect(await tesselyn.createChat(chat)).toEqual([chat])
  expect(await tesselyn.connect()).toEqual([])
})

test('the title-bar theme travels as two arguments', async () => {
  const { tesselyn } = openWindow('shell:setTitleBarTheme')
  expect(await tesselyn.setTitleBarTheme('light', '#ffffff')).toEqual(['light', '#ffffff'])
})

test('each subscription gets the payload alone and ends by itself, once', async () => {
  const { page, tesselyn, lspBridge } = openWindow()
  const tell = vi.fn()
  // The same function is subscribed twice on purpose: two subscriptions must not merge into one.
  const [endFirst, endSecond] = [tesselyn.onFocusChat(tell), tesselyn.onFocusChat(tell)]
  const push = async () => {
    tell.mockClear()
    // The second value, 'more', must not reach the subscriber.
    page.send('shell:focusChat', 'chat-1', 'more')
    // Gives a delivery that waits in the microtask queue its turn before the calls are read.
    await Promise.resolve()
    return tell.mock.calls
  }
  expect(await push()).toEqual([['chat-1'], ['chat-1']])
  endFirst()
  // Ending the first subscription again must leave the second alone, as the next push shows.
  endFirst()
  expect(await push()).toEqual([['chat-1']])
  endSecond()
  expect(await push()).toEqual([])

  const restarted = vi.fn()
  lspBridge.onRestarted(restarted)
  page.send('lsp:restarted')
  await Promise.resolve()
  // One call with no arguments at all.
  expect(restarted.mock.calls).toEqual([[]])
})

test("a handler's failure and a missing handler reject in the form that the page strips", async () => {
  const { shell, tesselyn } = openWindow()
  shell.channels.handle('agent:stop', () => {
    throw new TypeError('No such run.')
  })
  // The TypeError arrives as a plain "Error:", with the channel's name in front of its message.
  await expect(tesselyn.stop()).rejects.toThrow("Error invoking remote method 'agent:stop': Error: No such run.")
  await expect(tesselyn.connect()).rejects.toThrow("Error invoking remote method 'agent:connect': Error: ")
})

// The first match wins, and an empty version stays empty; 'unknown' appears only where the
// argument is absent.
test.each([
  [['--other', '--tesselyn-app-version=2.0.0', '--tesselyn-app-version=3.0.0'], '2.0.0'],
  [['--tesselyn-app-version='], ''],
  [['--other'], 'unknown'],
])('launched with %j the version is "%s"', (launchArguments, version) => {
  const wire = { invoke: async () => {}, send: () => {}, on: () => () => {} }
  const { tesselyn } = createBridges(wire, { arguments: launchArguments, platform: 'win32' })
  expect(tesselyn).toMatchObject({ version, platform: 'win32' })
})
