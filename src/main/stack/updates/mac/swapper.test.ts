import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { basename, join } from 'node:path'
import { Readable } from 'node:stream'
import { describe, expect, test } from 'vitest'
import { DOWNLOAD_PAGE_URL, FEED_URL, UPDATE_HOST } from '../../../../../stand-ins/backend/releases.ts'
import { PUBLIC_KEYS, signText } from '../../../../../stand-ins/backend/signing.ts'
import { type TarEntry, tarGz } from '../../../../../stand-ins/backend/tar.ts'
import type { Reply } from '../../../../../stand-ins/web/service.ts'
import { publicKeyFromRaw } from '../../config/signatures.ts'
import { createAppUpdater } from '../app-updater.ts'
import { startUpdateHost } from '../updates-fixture.ts'
import { isDeveloperIdSignature, readProgramOutput } from './app-bundle.ts'
import { createMac, type Mac, plist } from './mac-fixture.ts'
import { launchArmedSwap } from './swap-helper.ts'
import { createMacInAppSwapper, type MacSwapOptions } from './swapper.ts'
import { selectMacZip } from './zip-download.ts'

const ZIP = 'Orvane-1.3.0-arm64.zip'
const zipOf = (info: string, ...more: TarEntry[]) =>
  tarGz([{ name: 'Orvane.app/Contents/Info.plist', content: info }, ...more])
const GOOD = zipOf(plist('1.3.0'))

async function setUp(options: Partial<MacSwapOptions> = {}, mac = createMac()) {
  const host = await startUpdateHost()
  const app = { platform: 'darwin', isPackaged: true, execPath: join(mac.target, 'Contents/MacOS/Orvane') }
  const source = { feedUrl: FEED_URL, fetchImpl: host.fetchImpl }
  const swapper = createMacInAppSwapper({
    ...app,
    ...source,
    userDataDir: mac.userDataDir,
    installDir: mac.installDir,
    currentVersion: '1.2.3',
    arch: 'arm64',
    updateHost: UPDATE_HOST,
    publicKey: publicKeyFromRaw(PUBLIC_KEYS.k1),
    run: (program, args) => readProgramOutput(join(mac.bin, basename(program)), args),
    ...options,
  })
  const updater = createAppUpdater({
    ...source,
    appInfo: { ...app, version: '1.2.3' },
    downloadPageUrl: DOWNLOAD_PAGE_URL,
    loadAutoUpdater: undefined,
    inAppSwap: swapper,
  })
  return { mac, host, swapper, updater, reaches: (status: object) => expect.poll(updater.status).toMatchObject(status) }
}

/** Launches the armed swap with this Mac's programs, for an application that has already exited. Gives its status. */
async function quit(mac: Mac) {
  const app = spawn('true')
  await once(app, 'exit')
  let helper: ChildProcess | undefined
  const onThisMac = (shell: string, args: string[], options: SpawnOptions) => {
    const ofApp = args.map((arg) => (arg === String(process.pid) ? String(app.pid) : arg))
    helper = spawn(shell, ofApp, { ...options, env: { PATH: mac.path } })
    return helper
  }
  return launchArmedSwap(onThisMac as typeof spawn) && helper && (await once(helper, 'exit'))[0]
}

describe.skipIf(process.platform === 'win32')('the in-app swap (needs a POSIX shell)', () => {
  test('two checks at once stage one download, which is installed only after "Restart to update"', async () => {
    const { mac, host, updater, reaches } = await setUp()
    host.publish('1.3.0', ZIP, GOOD)
    await Promise.all([updater.checkNow(), updater.checkNow()])
    await reaches({ state: 'ready', version: '1.3.0', restartToUpdate: true })
    await updater.checkNow()
    expect(host.paths().filter((path) => path.includes(ZIP))).toEqual([`/releases/${ZIP}.sig`, `/releases/${ZIP}`])
    expect(await quit(mac)).toBe(false)

    expect(await updater.restartToUpdate()).toEqual({ ok: true, reason: null })
    expect([await quit(mac), await quit(mac)]).toEqual([0, false])
    expect(mac.installedVersion()).toBe('1.3.0')
    expect(readFileSync(join(mac.updatesDir, 'orvane-swap.log'), 'utf8')).toContain('new app is up')
  })

  test('a version that was rolled back is offered as a download from then on', async () => {
    const crashing = zipOf(plist('1.3.0'), { name: 'Orvane.app/crashes' })
    const first = await setUp()
    first.host.publish('1.3.0', ZIP, crashing)
    await first.updater.checkNow()
    await first.reaches({ state: 'ready' })
    await first.updater.restartToUpdate()
    expect(await quit(first.mac)).toBe(6)

    const { host, updater, reaches } = await setUp({}, first.mac)
    host.publish('1.3.0', ZIP, crashing)
    await updater.checkNow()
    await reaches({ state: 'available', downloadUrl: DOWNLOAD_PAGE_URL })
    expect((await updater.checkNow()).state).toBe('available')
    expect(host.paths().filter((path) => path.includes(ZIP))).toEqual([])
  })

  test('a staged bundle that has gone is not armed', async () => {
    const { mac, host, updater, reaches } = await setUp()
    host.publish('1.3.0', ZIP, GOOD)
    await updater.checkNow()
    await reaches({ state: 'ready' })
    rmSync(join(mac.updatesDir, 'staging'), { recursive: true })
    expect(await updater.restartToUpdate()).toMatchObject({ reason: 'Could not prepare the update. Try again later.' })
    expect(await quit(mac)).toBe(false)
  })

  const streamed = (bytes: Buffer): Reply => ({ body: Readable.from([bytes]) })

  test.each<[string, { options?: Partial<MacSwapOptions>; zip?: Buffer; sig?: Reply; reply?: Reply }, string]>([
    ['no key', { options: { publicKey: publicKeyFromRaw('UNSET') } }, 'no update key compiled in'],
    [
      'an app in Downloads',
      { options: { execPath: '/Downloads/Orvane.app/Contents/MacOS/a' } },
      'not in /Applications',
    ],
    ['a feed on another host', { options: { feedUrl: 'https://other.test/releases' } }, 'no usable zip'],
    ['a feed over http', { options: { feedUrl: `http://${UPDATE_HOST}/releases` } }, 'no usable zip'],
    ['a feed on another port', { options: { feedUrl: `https://${UPDATE_HOST}:8443` } }, 'no usable zip'],
    ['a downgrade', { options: { currentVersion: '1.3.0' } }, 'older or equal version'],
    ['the signature of something else', { sig: { body: signText('other') } }, 'signature does not verify'],
    ['a long signature', { sig: { body: 'A'.repeat(1025) } }, 'signature file too large'],
    ['a redirect', { reply: { status: 302, headers: { location: `/releases/${ZIP}` } } }, `HTTP 302 for ${ZIP}`],
    ['another announced size', { reply: { body: 'short' } }, 'size does not match the feed'],
    ['too many bytes', { reply: streamed(Buffer.concat([GOOD, GOOD])) }, 'larger than the feed says'],
    ['too few bytes', { reply: streamed(GOOD.subarray(1)) }, 'shorter than the feed says'],
    ['other bytes', { reply: { body: Buffer.alloc(GOOD.length) } }, 'sha512 does not match'],
    ['a second item', { zip: zipOf(plist('1.3.0'), { name: 'README' }) }, 'zip layout is not a single'],
    ['a ".."', { zip: zipOf(plist('1.3.0'), { name: 'Orvane.app/../x' }) }, 'zip layout is not a single'],
    ['a broken seal', { zip: zipOf(plist('1.3.0'), { name: 'Orvane.app/unsigned' }) }, 'codesign failed: not signed'],
    ['another application', { zip: zipOf(plist('1.3.0', 'com.other')) }, 'identifier does not match'],
    ['an old zip under a new name', { zip: zipOf(plist('1.0.0')) }, 'version does not match the feed'],
  ])('with %s nothing can be armed', async (_, { options, zip = GOOD, sig, reply }, reason) => {
    const { mac, host, swapper } = await setUp(options)
    const feed = host.publish('1.3.0', ZIP, zip)
    host.script(`/releases/${ZIP}.sig`, sig ? [sig] : [])
    host.script(`/releases/${ZIP}`, reply ? [reply] : [])

    await expect(swapper.prepare(feed, '1.3.0', () => {})).rejects.toThrow(reason)
    await expect(swapper.arm()).rejects.toThrow('no update is staged')
    const downloads = join(mac.updatesDir, 'download')
    expect(existsSync(downloads) ? readdirSync(downloads) : []).toEqual([])
    if (sig) expect(host.paths()).toEqual([`/releases/${ZIP}.sig`])
  })
})

const ALL = ['Orvane-1.3.0-arm64.dmg', 'Orvane-1.3.0-universal.zip', ZIP, 'Orvane-1.3.0-x64.zip']

test.each([
  ['arm64', ALL, 9, ZIP],
  ['x64', ALL, 9, 'Orvane-1.3.0-x64.zip'],
  ['ia32', ALL, 9, undefined],
  ['x64', ['Orvane-1.3.0-universal.zip'], 9, undefined],
  ['arm64', ['Orvane-1.2.0-arm64.zip'], 9, undefined],
  ['arm64', [`//other.test/${ZIP}`], 9, undefined],
  ['arm64', [ZIP], 2 ** 30 + 1, undefined],
  ['arm64', [ZIP], '', undefined],
])('a Mac with %s chooses among %j of size %j', (arch, names, size, chosen) => {
  const files = names.map((name) => `  - url: '${name}'\n    sha512: ${'A'.repeat(86)}==\n    size: ${size}\n`)
  const feed = `version: 1.3.0\nfiles: \n${files.join('')}path: other.zip\nsha512: other\n`
  expect(selectMacZip(feed, '1.3.0', { feedUrl: FEED_URL, updateHost: UPDATE_HOST, arch })?.fileName).toBe(chosen)
})

test.each([
  ['Authority=Developer ID Application: Maker (AB12)\nTeamIdentifier=AB12\n', true],
  ['Authority=Developer ID Application: Maker\nTeamIdentifier=not set\n', false],
  ['Authority=Apple Development: Robin\nTeamIdentifier=AB12\n', false],
])('only a Developer ID with a team counts as signed: %j', (report, isSigned) => {
  expect(isDeveloperIdSignature(report)).toBe(isSigned)
})
