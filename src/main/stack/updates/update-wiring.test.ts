import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { DOWNLOAD_PAGE_URL } from '../../../../stand-ins/backend/releases.ts'
import { heldReply, type RemoteStackOptions, SHIPPED_PAGE_ID, startRemoteStack } from '../stack-fixture.ts'
import { pageArchive, startUpdateHost } from './updates-fixture.ts'

afterEach(() => void vi.unstubAllGlobals())

async function setUp() {
  const host = await startUpdateHost()
  vi.stubGlobal('fetch', host.fetchImpl)
  const renderer_override = host.addBundle('a', pageArchive('page a'))
  async function launch({ prepare, ...options }: RemoteStackOptions = {}) {
    const remote = await startRemoteStack({
      ...options,
      prepare(outside) {
        outside.backend.publish({ renderer_override })
        prepare?.(outside)
      },
    })
    const state = () => remote.stack.updateStatuses().renderer.state
    return { ...remote, state }
  }
  return { host, launch }
}

test('an offer that was not applied before a quit comes back once the backend confirms it, and not before', async () => {
  const { host, launch } = await setUp()
  const first = await launch()
  await expect.poll(first.state).toBe('ready')
  await first.stack.dispose()

  const refusals = Array(2).fill({ status: 400 })
  const { stack, state } = await launch({
    home: first.home,
    prepare: ({ backend }) => backend.script('/config', refusals),
  })
  expect(state()).toBe('idle')
  expect(stack.applyRendererUpdate()).toEqual({ applied: false, reason: 'No UI update is ready yet.' })

  await expect.poll(async () => (await stack.config.refresh()).lastError).toBeNull()
  await expect.poll(state).toBe('ready')
  expect(stack.config.current().source).toBe('cache')
  expect(host.paths()).toEqual(['/bundles/a.tgz', '/bundles/a.tgz'])
})

test('a bundle that is recalled during its download is not offered', async () => {
  const { host, launch } = await setUp()
  const download = heldReply()
  host.script('/bundles/a.tgz', [download.reply])
  const { stack, backend, state } = await launch()
  expect(state()).toBe('downloading')

  backend.publish({ renderer_override: null })
  await stack.config.refresh()
  download.release()
  await expect.poll(state).toBe('idle')
})

test('with no configuration to be had, a manual check still reads the release feed', async () => {
  const { stack, backend } = await startRemoteStack({
    prepare: ({ backend }) => backend.script('/config', Array(5).fill({ status: 400 })),
  })
  backend.releases.publish('1.3.0')
  expect((await stack.checkForUpdates()).message).toBe('Version 1.3.0 is available. Use the chip to download.')
})

test.each([
  ['signed', 'publisherName:\n  - Orvane Ltd\n', 1],
  ['unsigned', 'updaterCacheDirName: orvane\n', 0],
])('on Windows a build that is %s installs its updates: %#', async (_, config, loads) => {
  const loadUpdater = vi.fn(async () => ({ on: () => () => {}, async check() {} }))
  const { stack, shell, backend } = await startRemoteStack({ platform: 'win32', loadUpdater })
  mkdirSync(shell.app.resourcesPath, { recursive: true })
  writeFileSync(join(shell.app.resourcesPath, 'app-update.yml'), config)
  backend.releases.publish('1.3.0')
  await stack.checkForUpdates()
  expect(loadUpdater).toHaveBeenCalledTimes(loads)
  expect(stack.updateStatuses().app).toMatchObject({ state: 'available', downloadUrl: DOWNLOAD_PAGE_URL })
})

test.each([
  ['the release feed', '/releases/latest.yml', 'Could not reach the update service.'],
  ['the configuration', '/config', 'Could not check for updates right now.'],
])('a manual check that cannot read %s does not say "up to date"', async (_, path, message) => {
  const { stack, backend } = await startRemoteStack()
  backend.script(path, [{ status: 403 }])
  expect((await stack.checkForUpdates()).message).toBe(message)
  expect((await stack.checkForUpdates()).message).toBe("You're up to date.")
})

test('a manual check that brings an offer of the shipped page leaves the restore ready', async () => {
  const { host, launch } = await setUp()
  const { stack, backend, state } = await launch()
  await expect.poll(state).toBe('ready')
  stack.applyRendererUpdate()
  backend.publish({ renderer_override: host.addBundle(SHIPPED_PAGE_ID, pageArchive('shipped')) })
  expect((await stack.checkForUpdates()).message).toBe('A UI restore is ready. Use the chip to reload.')
})
