import { once } from 'node:events'
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { connect } from 'node:net'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AgentSnapshot } from '../../shared/studio.ts'
import { launchInMemory } from '../app/launch-fixture.ts'
import { socketPath } from '../outside-mcp/launcher.ts'

beforeEach(() => {
  // Neither the developer's Studio nor key.
  vi.stubEnv('TESSELYN_STUDIOMCP_PATH', '/nowhere/StudioMCP')
  vi.stubEnv('ANTHROPIC_AUTH_TOKEN', '')
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

const IMAGE = 'iVBORw0KGgo='

const launch = async (prepare?: (userData: string) => void) => {
  const orvane = await launchInMemory(undefined, prepare)
  return { ...orvane.page.tesselyn, userData: orvane.app.folder('userData') }
}

test.each([
  ['', 'image/png', 'Invalid image'],
  [IMAGE, undefined, 'Invalid image'],
  [IMAGE, 'image/svg+xml', 'Unsupported image type'],
  ['x'.repeat(5_592_409), 'image/png', 'Image is too large (max ~4 MB)'],
])('the picture %.12j of type %s is refused', async (data, mimeType, error) => {
  const tesselyn = await launch()
  expect(await tesselyn.saveChatImage(data, mimeType as string)).toEqual({ ok: false, error })
})

test('a picture of the user is kept under its plain type', async () => {
  const tesselyn = await launch()
  const saved = await tesselyn.saveChatImage(IMAGE, 'IMAGE/JPG; charset=binary')
  expect(saved).toMatchObject({ ok: true, mimeType: 'image/jpeg' })
  const id = saved.ok ? saved.id : ''
  expect(await tesselyn.loadChatImage(id)).toEqual({ ok: true, mimeType: 'image/jpeg', data: IMAGE })
  expect(await tesselyn.loadChatImage('../chat-history')).toEqual({ ok: false })
})

test('the memory is on until it is switched off', async () => {
  const tesselyn = await launch()
  expect(await tesselyn.getMemoryEnabled()).toBe(true)
  expect(await tesselyn.setMemoryEnabled('yes' as unknown as boolean)).toBe(false)
  expect(readFileSync(join(tesselyn.userData, 'memory-settings.json'), 'utf8')).toBe('{"enabled":false}')
  expect(await tesselyn.setMemoryEnabled(true)).toBe(true)
  const damaged = await launch((userData) => writeFileSync(join(userData, 'memory-settings.json'), '{"ena'))
  expect(await damaged.getMemoryEnabled()).toBe(true)
})

test('an unknown range of the usage counts as a month', async () => {
  const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toLocaleDateString('sv')
  const days = { [daysAgo(2)]: { runs: 1 }, [daysAgo(60)]: { runs: 1 } }
  const tesselyn = await launch((userData) =>
    writeFileSync(join(userData, 'usage-stats.json'), JSON.stringify({ version: 1, days })),
  )
  const runsIn = async (range: unknown) => (await tesselyn.getUsageStats(range as 'all')).runs
  expect([await runsIn('all'), await runsIn('90d'), await runsIn(undefined)]).toEqual([2, 1, 1])
})

const keyStep = (snapshot: AgentSnapshot) =>
  snapshot.readiness.steps.find((step) => step.id === 'provider-auth')?.status

test('a locked keyring holds up only the agent, which then knows the stored key from the start', async () => {
  const first = await launchInMemory()
  await first.page.tesselyn.setApiKey('sk-own-key')
  let unlock = () => {}
  const unlocked = new Promise<void>((resolve) => {
    unlock = resolve
  })
  const { page, desktop } = await launchInMemory({ home: join(first.app.folder('appData'), '..'), unlocked })
  const connecting = page.tesselyn.connect()
  const whileLocked = Promise.race([connecting, new Promise((resolve) => setTimeout(resolve, 100, 'still waiting'))])
  expect(await page.tesselyn.listChatsByProject()).toHaveLength(1)
  expect(desktop.window().loads).toHaveLength(1)
  expect(await whileLocked).toBe('still waiting')
  unlock()
  expect(keyStep(await connecting)).toBe('ok')
})

test.skipIf(process.platform === 'win32')(
  'an outside agent, which needs no key, does not wait for a locked keyring',
  async () => {
    const first = await launchInMemory()
    await first.page.tesselyn.setApiKey('sk-own-key')
    const home = join(first.app.folder('appData'), '..')
    // The files of the outside agents are looked for there.
    vi.stubEnv('HOME', home)
    const { app } = await launchInMemory({ home, platform: 'darwin', unlocked: new Promise(() => {}) }, (userData) =>
      writeFileSync(join(userData, 'external-mcp.json'), '{"mode":"orvane"}'),
    )
    const path = socketPath(app.folder('userData'))
    await vi.waitUntil(() => existsSync(path), { timeout: 10_000 })
    const agent = connect(path)
    agent.write('{}\n')
    // Without Studio there is nothing to serve.
    await once(agent.resume(), 'close')
  },
)

test('a key of the user makes the setup complete at once', async () => {
  const tesselyn = await launch()
  const steps: (string | undefined)[] = []
  tesselyn.onSnapshot((snapshot) => steps.push(keyStep(snapshot)))
  expect(keyStep(await tesselyn.connect())).toBe('action-needed')

  expect(await tesselyn.setApiKey('  ')).toEqual({ ok: false, error: 'Enter a key first.' })
  expect(await tesselyn.getApiKeyStatus()).toEqual({ hasStoredKey: false, envKeyActive: false })
  expect(await tesselyn.setApiKey(' sk-own-key ')).toEqual({ ok: true })
  expect(await tesselyn.getApiKeyStatus()).toEqual({ hasStoredKey: true, envKeyActive: false })
  expect(steps.at(-1)).toBe('ok')
})

test('what the agent may do unasked is one setting for all chats', async () => {
  const tesselyn = await launch()
  expect(await tesselyn.setChatPermissions('a', ['asset', 'edit'])).toEqual(['edit', 'asset'])
  expect(await tesselyn.listChatPermissions('b')).toEqual(['edit', 'asset'])
  expect(await tesselyn.revokeChatPermission('b', 'edit')).toEqual(['asset'])
  expect(await tesselyn.setChatAllowAll('a', 'yes' as unknown as boolean)).toBe(false)
  expect(await tesselyn.setChatAllowAll('a', true)).toBe(true)
  await tesselyn.forgetChatPermissions('a')
  expect([await tesselyn.getChatAllowAll('b'), await tesselyn.listChatPermissions('a')]).toEqual([true, ['asset']])
})

test('requests about cards and runs that do not exist are answered too', async () => {
  const tesselyn = await launch()
  expect(await tesselyn.approveReview('gone')).toEqual({ ok: false, error: 'no pending review for that id' })
  expect(await tesselyn.getPendingReview('chat')).toBeUndefined()
  expect(await tesselyn.holdAssetPick('gone', true)).toEqual({ ok: false })
  expect(await tesselyn.injectMessage('gone', 'Hello')).toEqual({ injected: false })
  expect(await tesselyn.stopSubagent('gone', 'gone')).toEqual({ stopped: false })
  expect(await tesselyn.rollbackToRuns(['gone'])).toEqual({ ok: false, error: 'not connected', rolledBack: 0 })
  expect(await tesselyn.selectScriptInStudio('game.A')).toEqual({ ok: false, error: 'Studio is not connected.' })
  expect([await tesselyn.setPlanMode('chat', true), await tesselyn.getPlanMode('chat')]).toEqual([true, true])
  expect(await tesselyn.previewAssets('No asset here')).toEqual({ assets: [] })
})
