/*
 * Tests the updater against a local update host, with electron-updater's real Windows updater
 * doing the downloads. setUp() joins the host, the library and the updater under test, and its
 * options let a test replace one part, such as the loader or fetch. Downloads go on after
 * checkNow() has returned, so their results are polled with reaches(), while the outcome of a
 * plain feed check is read from the return value. The last test covers the message for a manual
 * check and needs no host.
 */
import { readdirSync, writeFileSync } from 'node:fs'
import { request } from 'node:http'
import { join } from 'node:path'
import { NsisUpdater } from 'electron-updater'
import { ElectronHttpExecutor } from 'electron-updater/out/electronHttpExecutor.js'
import { expect, onTestFinished, test, vi } from 'vitest'
import { DOWNLOAD_PAGE_URL } from '../../../../stand-ins/backend/releases.ts'
import { wrapAutoUpdater } from '../../../platform/electron/auto-updater.ts'
import type { AppUpdateStatus, RendererUpdateStatus } from '../../../shared/stack.ts'
import { idleStatus } from '../../../shared/stack.ts'
import { type AppUpdaterOptions, createAppUpdater } from './app-updater.ts'
import { messageForUpdateCheck } from './update-message.ts'
import { startUpdateHost, tempFolder } from './updates-fixture.ts'

/**
 * The running version that the releases in these tests are compared with: 1.3.0 is newer, 1.0.0
 * older.
 */
const APP = { version: '1.2.3', isPackaged: true, platform: 'win32', execPath: 'Orvane.exe' }
const AVAILABLE = { ...idleStatus(), state: 'available', version: '1.3.0', downloadUrl: DOWNLOAD_PAGE_URL }
/**
 * The path under which the host serves the installer. Tests script a bad reply for it or look for
 * it among the requested paths.
 */
const INSTALLER = '/releases/Orvane-Setup-1.3.0.exe'

/** The real updater of a Windows installation, with Node's HTTP client in place of Electron's. */
function realUpdater(folder: string, onQuit: () => void) {
  const appUpdateConfigPath = join(folder, 'app-update.yml')
  // Together with baseCachePath this puts downloads into cache/pending below the temporary folder,
  // which is where pending() looks.
  writeFileSync(appUpdateConfigPath, 'updaterCacheDirName: cache\n')
  const paths = { appUpdateConfigPath, userDataPath: folder, baseCachePath: folder }
  // The library registers its install step through onQuit once a download is complete, so a call
  // of this spy means that an install is due at quit.
  const lifecycle = { whenReady: async () => {}, relaunch() {}, quit() {}, onQuit }
  const updater = new NsisUpdater(null, { ...APP, name: 'Orvane', ...paths, ...lifecycle })
  // Electron's network module does not exist under plain Node, so the one method that opens
  // requests is replaced and the rest of the executor stays real.
  const httpExecutor = Object.assign(new ElectronHttpExecutor(), { createRequest: request })
  return Object.assign(updater, { httpExecutor })
}

/**
 * The given options are spread last, so an explicit undefined, as for loadAutoUpdater, removes the
 * default.
 */
async function setUp(options: Partial<AppUpdaterOptions> = {}) {
  const host = await startUpdateHost()
  const folder = tempFolder()
  const onQuit = vi.fn()
  const library = realUpdater(folder, onQuit)
  const updater = createAppUpdater({
    appInfo: APP,
    feedUrl: `${host.url}/releases/`,
    downloadPageUrl: DOWNLOAD_PAGE_URL,
    loadAutoUpdater: async (feedUrl) => wrapAutoUpdater(library, feedUrl),
    ...options,
  })
  onTestFinished(updater.dispose)
  // A set keeps the order of first appearance and folds repeats, so the number of progress events
  // does not matter.
  const states = new Set<string>()
  updater.onStatus(({ state }) => states.add(state))
  const reaches = (status: object) => expect.poll(updater.status).toMatchObject(status)
  return { host, updater, library, onQuit, states, reaches, pending: () => readdirSync(join(folder, 'cache/pending')) }
}

test('a newer release downloads by itself and waits for the quit', async () => {
  const { host, updater, states, reaches, onQuit, pending } = await setUp()
  host.publish('1.3.0')
  await updater.checkNow()
  // restartToUpdate is false because the library installs at quit. That flag belongs to the staged
  // swap on macOS.
  await reaches({ state: 'ready', version: '1.3.0', percent: 100, restartToUpdate: false })
  expect([...states]).toEqual(['checking', 'downloading', 'ready'])
  expect(pending()).toContain('Orvane-Setup-1.3.0.exe')
  expect(onQuit).toHaveBeenCalledOnce()
  // Refused although an update is ready, since no in-app swap was configured.
  expect(await updater.restartToUpdate()).toEqual({ ok: false, reason: 'No update is ready to install.' })
})

test.each(['1.2.3', '1.0.0'])('release %s is not fetched by 1.2.3', async (version) => {
  const { host, updater } = await setUp()
  host.publish(version)
  expect(await updater.checkNow()).toEqual(idleStatus())
  // Feed files end in .yml, so whatever remains would be a download.
  expect(host.paths().filter((path) => !path.endsWith('.yml'))).toEqual([])
})

test('a feed that only the auto-updater can reach, as behind a proxy, is no failure', async () => {
  // The updater's own feed reader fails here, while the library still gets through with its own
  // HTTP client.
  const { host, updater } = await setUp({ fetchImpl: () => Promise.reject(new Error('fetch failed')) })
  host.publish('1.2.3')
  expect(await updater.checkNow()).toEqual(idleStatus())
  // Now the library fails too. With neither way able to read the feed, the check becomes an error.
  host.script('/releases/*', [{ status: 503 }])
  expect(await updater.checkNow()).toMatchObject({ state: 'error', error: 'Could not reach the update service.' })
})

test('an altered installer is refused, and the next check tries again', async () => {
  const { host, updater, reaches, onQuit } = await setUp()
  host.publish('1.3.0')
  // One scripted reply spoils the first download; the second check gets the genuine installer.
  host.script(INSTALLER, [{ body: 'altered' }])
  await updater.checkNow()
  // A checksum mismatch is not a signature failure, so the auto-updater stays in use and can try
  // again.
  await reaches({ state: 'error', version: '1.3.0', error: expect.stringContaining('sha512 checksum mismatch') })
  expect(onQuit).not.toHaveBeenCalled()
  await updater.checkNow()
  await reaches({ state: 'ready' })
})

test('after a signature error the download page is offered, and the auto-updater is not asked again', async () => {
  const { host, updater, library, reaches } = await setUp()
  host.publish('1.3.0')
  // The hanging download holds the state at "downloading". In that state a signature error makes
  // the updater read the feed itself and offer the link.
  host.script(INSTALLER, [{ fault: 'hangs' }])
  await updater.checkNow()
  library.emit('error', new Error('New version 1.3.0 is not signed by the application owner'))
  await reaches(AVAILABLE)

  const check = vi.spyOn(library, 'checkForUpdates')
  // Neither a later error nor a checking event may take the download link away.
  library.emit('error', new Error('Connection lost'))
  library.emit('checking-for-update')
  expect(updater.status()).toEqual(AVAILABLE)
  expect(await updater.checkNow()).toEqual(AVAILABLE)
  // The second check found the release by reading the feed directly.
  expect(check).not.toHaveBeenCalled()
})

// Each row removes one condition for an automatic download. In the first three the feed is still
// readable, so the download page is offered; in the last two there is no feed check at all and the
// status stays idle.
test.each<[string, Partial<AppUpdaterOptions>, object]>([
  ['a desktop without an auto-updater', { loadAutoUpdater: undefined }, AVAILABLE],
  ['an auto-updater that does not load', { loadAutoUpdater: () => Promise.reject(new Error('gone')) }, AVAILABLE],
  ['a Mac build without a Developer ID', { appInfo: { ...APP, platform: 'darwin' } }, AVAILABLE],
  ['a development build', { appInfo: { ...APP, isPackaged: false } }, idleStatus()],
  ['a build without a feed', { feedUrl: '' }, idleStatus()],
])('%s downloads nothing', async (_, options, status) => {
  const { host, updater } = await setUp(options)
  host.publish('1.3.0')
  expect(await updater.checkNow()).toEqual(status)
  expect(host.paths()).not.toContain(INSTALLER)
})

// The Mac file is read first and gets the scripted reply, while the published files name 1.3.0. A
// result of 1.3.0 therefore means that the reader moved on to another file, and null that the
// running version was found and nothing is newer.
test.each([
  ['quotes and a comment', { body: "version: '1.4.0' # soon\r\n" }, '1.4.0'],
  ['the running version', { body: 'version: 1.2.3' }, null],
  ['only two numbers', { body: 'version: 1.4' }, '1.3.0'],
  ['an error page', { status: 500, body: 'version: 9.9.9' }, '1.3.0'],
  ['a reset', { fault: 'resets' as const }, '1.3.0'],
])('the first feed file that names a version decides: %s', async (_, reply, version) => {
  // Without an auto-updater, the version comes from the updater's own feed reader alone.
  const { host, updater } = await setUp({ loadAutoUpdater: undefined })
  host.publish('1.3.0')
  host.script('/releases/latest-mac.yml', [reply])
  expect((await updater.checkNow()).version).toBe(version)
})

test('it checks after 30 seconds and then every 15 minutes, until it is disposed', async () => {
  // The first file already names a version, so one check makes exactly one request and calls can
  // be counted as checks.
  const fetchImpl = vi.fn(async () => new Response('version: 1.2.3'))
  const { updater } = await setUp({ loadAutoUpdater: undefined, fetchImpl })
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  updater.start()
  // A second start must not add timers, or the counts below would be higher.
  updater.start()
  const checksAfter = async (ms: number) => (await vi.advanceTimersByTimeAsync(ms)) && fetchImpl.mock.calls.length
  // Nothing at 29,999 ms, the first check at 30,000, and two more by 1,830,000, from the interval
  // at 900,000 and 1,800,000. The advance resolves to a truthy value, so && passes on the count.
  expect([await checksAfter(29_999), await checksAfter(1), await checksAfter(1_800_000)]).toEqual([0, 1, 3])
  updater.dispose()
  expect(vi.getTimerCount()).toBe(0)
})

// The rows give the order of precedence: a ready page restore comes before an available app
// version, a ready app update before a page error, and a page error before an app error.
test.each<[Partial<RendererUpdateStatus>, Partial<AppUpdateStatus>, string]>([
  [{ state: 'ready' }, { state: 'available', version: '2.0.0' }, 'A UI restore is ready. Use the chip to reload.'],
  [
    { state: 'error', error: 'Bad page.' },
    { state: 'ready', version: '2.0.0' },
    'Version 2.0.0 will install when you quit.',
  ],
  [{ state: 'error', error: 'Bad page.' }, { state: 'error', error: 'Bad feed.' }, 'Bad page.'],
  [{}, { state: 'ready', version: '2.0.0', restartToUpdate: true }, 'Version 2.0.0 is ready. Use the chip to restart.'],
  [{ state: 'applying' }, {}, "You're up to date."],
])('a manual check reports what matters most: %o, %o', (renderer, app, message) => {
  // Fills in the fields a row leaves out, so that a row names just what matters to it.
  const idle = { state: 'idle' as const, bundleVersion: null, error: null }
  expect(messageForUpdateCheck({ renderer: { ...idle, ...renderer }, app: { ...idleStatus(), ...app } })).toBe(message)
})
