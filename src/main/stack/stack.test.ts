import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMemoryShell } from '../../platform/memory/shell.ts'
import type { AuthState, RendererErrorPayload } from '../../shared/stack.ts'
import { createChannels } from '../channels.ts'
import { createDeepLinks } from './account/deep-links.ts'
import { registerStackBridge } from './channels.ts'
import { createStack, disposeStack, getStack, type Stack } from './stack.ts'
import { startRemoteStack } from './stack-fixture.ts'
import type { Telemetry } from './telemetry/telemetry.ts'

const LOCAL = 'Orvane is running in local mode, so accounts are unavailable.'

/** A stack and a page that asks it. With `parts` of a remote stack, what the page may send is seen. */
function connect({
  shell = createMemoryShell(),
  parts = {},
}: {
  shell?: ReturnType<typeof createMemoryShell>
  parts?: Partial<Stack>
} = {}) {
  const stack = createStack({
    shell,
    deepLinks: createDeepLinks(),
    openExternal: shell.openExternal,
    env: {},
    hasLocalProviderKey: async () => false,
    requestReload() {},
  })
  const bridge = registerStackBridge({ channels: createChannels(shell), app: shell.app, stack: { ...stack, ...parts } })
  return { shell, bridge, page: shell.desktop.openWindow().page.bridges.stackBridge }
}

beforeEach(() => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
})
afterEach(disposeStack)

test('without a backend the page learns that it is in local mode and signed out', async () => {
  const { page } = connect()
  const info = { mode: 'local', appVersion: '1.2.3', isPackaged: true, apiBaseUrl: null, config: { source: 'bundled' } }
  expect(await page.getInfo()).toMatchObject(info)
  expect(await page.getAuthState()).toMatchObject({ status: 'signed-out', user: null })
  expect(await page.getAccount()).toMatchObject({ signedIn: false, offline: true, me: null, message: LOCAL })
  expect(await page.signIn()).toEqual({ ok: false, message: LOCAL })
  expect(await page.syncIdentity()).toEqual({ ok: false, me: null, message: LOCAL })
  expect(await page.checkForUpdates()).toMatchObject({ message: 'Updates are unavailable in local mode.' })
  expect(await page.restartToUpdate()).toMatchObject({ ok: false })
  expect(await getStack()?.backend.post('/chats/title', {})).toMatchObject({ ok: false, status: 0, offline: true })
})

test("the user's consent outlasts a restart; what is no switch changes nothing", async () => {
  const { shell, page } = connect()
  expect(await page.getConsent()).toEqual({ operationalTelemetry: true, shareTranscripts: false })
  await page.setConsent({ operationalTelemetry: false, shareTranscripts: 'yes' as unknown as boolean })
  const { app } = shell
  const restarted = connect({ shell: createMemoryShell({ home: join(app.folder('userData'), '../..') }) })
  expect(await restarted.page.getConsent()).toEqual({ operationalTelemetry: false, shareTranscripts: false })
})

test.each([
  ['https://A.example/x', true],
  ['http://a.example/', false],
  ['', false],
  [`https://a.example/${'x'.repeat(2048)}`, false],
  [7 as unknown as string, false],
])('the link %s opens: %s', async (url, ok) => {
  const { shell, page } = connect()
  expect(await page.openExternalUrl(url)).toEqual({ ok, reason: ok ? null : 'Only https links can be opened.' })
  expect(shell.desktop.opened).toEqual(ok ? [url] : [])
})

test('news of the stack goes to the page that asked last, while it is there', async () => {
  let announce: (state: AuthState) => void = () => {}
  const onAuthChanged: Stack['onAuthChanged'] = (tell) => {
    announce = tell
    return () => {
      announce = () => {}
    }
  }
  const { shell, bridge, page } = connect({ parts: { onAuthChanged } })
  const otherWindow = shell.desktop.openWindow()
  const [first, second] = [vi.fn(), vi.fn()]
  page.onAuthChanged(first)
  otherWindow.page.bridges.stackBridge.onAuthChanged(second)
  const news: AuthState = { status: 'signing-in', user: null, ephemeral: false, error: null }
  const countAfterNews = async () => {
    announce(news)
    await Promise.resolve()
    return [first.mock.calls.length, second.mock.calls.length]
  }

  expect(await countAfterNews()).toEqual([0, 0])
  await page.getInfo()
  expect(await countAfterNews()).toEqual([1, 0])
  await otherWindow.page.bridges.stackBridge.rendererMounted()
  expect(await countAfterNews()).toEqual([1, 1])
  otherWindow.close()
  expect(await countAfterNews()).toEqual([1, 1])

  await page.getInfo()
  await bridge.disposeStackBridge()
  expect(await countAfterNews()).toEqual([1, 1])
  expect(getStack()).toBeUndefined()
})

test.each([
  [undefined, undefined],
  [{ force: true }, undefined],
  [{ refresh: false, force: true }, { refresh: false }],
  [
    { refresh: true, force: 'yes' },
    { refresh: true, force: false },
  ],
  [
    { refresh: true, force: true },
    { refresh: true, force: true },
  ],
])('an account request with %j', async (sent, arrived) => {
  const getAccount = vi.fn<Stack['getAccount']>()
  const { page } = connect({ parts: { getAccount } })
  await page.getAccount(sent as { force?: boolean })
  expect(getAccount.mock.calls).toEqual([[arrived]])
})

test('error reports of the page are cut, and dropped without a message', async () => {
  const reports: RendererErrorPayload[] = []
  const telemetry = { captureRendererError: (report) => reports.push(report) } as Partial<Telemetry> as Telemetry
  const { page } = connect({ parts: { telemetry } })
  await page.reportError({ message: 'm'.repeat(5000), stack: 's'.repeat(30_000), name: 7 as unknown as string })
  await page.reportError({ message: '' })
  await page.reportError(undefined as unknown as RendererErrorPayload)
  expect(reports).toEqual([{ message: 'm'.repeat(2000), stack: 's'.repeat(20_000) }])
})

test('a restart for an update quits once the page has its answer', async () => {
  const { shell, page } = connect({ parts: { restartToUpdate: async () => ({ ok: true, reason: null }) } })
  expect(await page.restartToUpdate()).toEqual({ ok: true, reason: null })
  expect(shell.desktop.exitCode).toBeUndefined()
  await vi.waitFor(() => expect(shell.desktop.exitCode).toBe(0))
})

test('a run that is still open at the end is finished as aborted', async () => {
  const { stack, signIn, requestsTo } = await startRemoteStack()
  await signIn()
  await stack.runs.start({ runId: 'r1', projectKey: null, chatId: null, model: 'm', mode: 'ask' })
  await disposeStack()
  await vi.waitFor(() => expect(requestsTo('/runs/r1/finish')).toMatchObject([{ body: { outcome: 'aborted' } }]))
})

test('forced local mode asks no backend and no analytics, whatever the build brings along', async () => {
  const remote = await startRemoteStack()
  await remote.signIn()
  const { stack, backend, analytics, openLink } = await startRemoteStack({
    home: remote.home,
    env: { TESSELYN_FORCE_LOCAL: '1' },
  })
  openLink('tesselyn://roblox?status=linked')
  expect(stack.session.getState().status).toBe('signed-out')
  expect(await stack.startAccountPortal()).toEqual({ ok: false, message: LOCAL })
  expect(await stack.submitFeedback({ rating: 'up', transcript: null, model: null })).toMatchObject({ ok: false })
  expect(await stack.getChangelog()).toEqual({ entries: [], fetchedAtMs: null, stale: true })
  await stack.checkForUpdates()
  await disposeStack()
  expect([...backend.requests, ...analytics.requests]).toEqual([])
})
