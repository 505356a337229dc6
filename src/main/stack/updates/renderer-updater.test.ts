/*
 * Takes the renderer updater from an offer to a reload, with a scripted host and a temporary
 * folder for each test. `check` downloads and parks a bundle, `applyPending` makes it active, and
 * `nextPage` reads from disk what a window would load. An offer passed as `override` needs no
 * answer from the backend; the last table covers checks that ask for the manifest. Many tests also
 * compare the paths the host was asked for, since a needless download is a failure too.
 */
import { generateKeyPairSync } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { PassThrough, Readable } from 'node:stream'
import { gzipSync } from 'node:zlib'
import { expect, test, vi } from 'vitest'
import { PUBLIC_KEYS, signEnvelope, signText } from '../../../../stand-ins/backend/signing.ts'
import { tarGz } from '../../../../stand-ins/backend/tar.ts'
import type { Reply } from '../../../../stand-ins/web/service.ts'
import type { BackendResult } from '../backend.ts'
import { answered, failed, scriptedBackend } from '../backend-fixture.ts'
import { readActiveBundle, readRefusedBundle, rendererLayout, writeRefusedBundle } from './page-bundles.ts'
import { resolveRendererEntryDetailed } from './page-entry.ts'
import { createRendererUpdater, type RendererUpdaterOptions } from './renderer-updater.ts'
import { pageArchive, startUpdateHost, tempFolder } from './updates-fixture.ts'

/**
 * Small enough that the size cases need only a few kilobytes, yet it must leave room for the
 * archives that `offer` makes.
 */
const MAX_BYTES = 4096
const SHIPPED = 'r-0123456789ab'
/**
 * A working key that the updater is not given, so its signatures are well formed but must not
 * verify.
 */
const FORGER = generateKeyPairSync('ed25519').privateKey

/**
 * The options come last and can replace every default. `layout` and `nextPage` keep using `place`,
 * however, so a test that replaced the folder or the application version would look in the wrong
 * place. The default backend fails each request, which shows that tests with an offer do not
 * depend on it.
 */
async function setUp(options: Partial<RendererUpdaterOptions> = {}) {
  const host = await startUpdateHost()
  const place = { userDataDir: tempFolder(), appVersion: '1.2.3' }
  const requestReload = vi.fn()
  const updater = createRendererUpdater({
    ...place,
    backend: scriptedBackend(() => failed(0)).backend,
    publicKeys: PUBLIC_KEYS,
    bundledRendererId: SHIPPED,
    maxDownloadBytes: MAX_BYTES,
    fetchImpl: host.fetchImpl,
    requestReload,
    ...options,
  })
  // The page's text names its version, which is how `nextPage` tells bundles apart.
  const offer = (version: string) => host.addBundle(version, pageArchive(`page ${version}`))
  return {
    host,
    updater,
    requestReload,
    offer,
    layout: rendererLayout(place.userDataDir),
    // Goes through both steps, so each activation also adds one to the reloads that a test counts.
    async activate(version: string) {
      await updater.check({ override: offer(version) })
      expect(updater.applyPending()).toBe(true)
    },
    /** What the window would show at its next load. */
    nextPage() {
      // Looking must not count as a start: without the flag, repeated calls could trigger a revert
      // or clear the active record.
      const entry = resolveRendererEntryDetailed({
        ...place,
        bundledEntry: '',
        isPackaged: true,
        countBootAttempt: false,
      })
      return entry.path ? readFileSync(entry.path, 'utf8') : 'shipped'
    },
  }
}

test('a bundle is fetched once and parked, and shows only when applied; the one before it is kept', async () => {
  const { updater, host, offer, activate, nextPage, layout, requestReload } = await setUp()
  await activate('a')
  await activate('b')
  const states: string[] = []
  // Subscribed after `a` and `b` are active, so the list holds the states of later checks only.
  updater.onStatus(({ state, bundleVersion }) => states.push(`${state} ${bundleVersion}`))
  // The digest is in upper case here, to show that its comparison ignores case.
  const override = { ...offer('c'), sha256: offer('c').sha256.toUpperCase() }

  // The second check begins while the first is still running. `d` appears neither in the states
  // nor among the fetched paths.
  await Promise.all([updater.check({ override }), updater.check({ override: offer('d') })])
  // An offer of the bundle that is already parked must not fetch it again: its path is listed once
  // below.
  await updater.check({ override })
  expect(nextPage()).toBe('page b')
  // Applying empties the parking place, so the second call finds nothing to do.
  expect([updater.applyPending(), updater.applyPending()]).toEqual([true, false])
  await updater.check({ override })

  expect(states).toEqual(['downloading c', 'ready c', 'ready c', 'applying c', 'idle c'])
  expect(host.paths()).toEqual(['/bundles/a.tgz', '/bundles/b.tgz', '/bundles/c.tgz'])
  expect(nextPage()).toBe('page c')
  expect(readActiveBundle(layout)?.previousVersion).toBe('b')
  // `a` is gone: what stays is the active version and the one before it.
  expect(readdirSync(layout.versions)).toEqual(['b', 'c'])
  // Two activations and one successful apply make three. The apply that returned false requests no
  // reload.
  expect(requestReload).toHaveBeenCalledTimes(3)
})

/**
 * The stream is never ended, so the download stays open until the updater's own timeout cuts it
 * off.
 */
function stalled() {
  const body = new PassThrough()
  body.write('The first bytes')
  return body
}

// `archive` is what the offer is made for, so its digest and signature fit and the failure comes
// from size or content. `fields` changes the offer after it was made, and `reply` changes only
// what the host sends. At the limit, 4096 bytes pass the size check and fail as gzip, while 4097
// are refused for their size. The gzip bomb shrinks far below 4096 bytes, so it gets through the
// download and has to be stopped during decompression.
test.each<[string, { fields?: object; archive?: Buffer; reply?: Reply; timeoutMs?: number }, string]>([
  ['no version', { fields: { bundle_version: '' } }, 'had no bundle version'],
  ['no minimum', { fields: { min_app_version: 1 } }, 'had no minimum app version'],
  ['a short digest', { fields: { sha256: 'abc' } }, 'was not a sha256 digest'],
  ['a plain http address', { fields: { url: 'http://127.0.0.1/b.tgz' } }, 'was not https'],
  ['a version that is a path', { fields: { bundle_version: '../b' } }, 'not a usable directory name'],
  ['a forged signature', { fields: { signature: signText('x', FORGER) } }, 'did not verify (bad-signature)'],
  ['an unknown key', { fields: { key_id: 'k9' } }, 'did not verify (no-key-for-id)'],
  ['another archive', { reply: { body: pageArchive('forged') } }, 'did not match the hash'],
  ['a missing archive', { reply: { status: 404 } }, 'failed with HTTP 404.'],
  ['an empty archive', { reply: { body: '' } }, 'download was empty'],
  ['a reset', { reply: { fault: 'resets' } }, 'Could not download the renderer bundle: '],
  ['a download that stalls', { reply: { body: stalled() }, timeoutMs: 100 }, 'download timed out'],
  ['exactly the largest size', { archive: Buffer.alloc(MAX_BYTES) }, 'Could not decompress'],
  ['a byte too many, announced', { archive: Buffer.alloc(MAX_BYTES + 1) }, 'bundle is larger than allowed'],
  ['a byte too many, streamed', { reply: { body: Readable.from([Buffer.alloc(MAX_BYTES + 1)]) } }, 'is larger than'],
  ['a signed gzip bomb', { archive: gzipSync(Buffer.alloc(1_024_000)) }, 'Could not decompress'],
  ['a signed ".."', { archive: tarGz([{ name: 'index.html' }, { name: '../../x' }]) }, 'unsafe path'],
])('an offer with %s fails and leaves nothing behind', async (_, { fields, archive, reply, timeoutMs }, text) => {
  const { updater, host, layout, nextPage } = await setUp({ downloadTimeoutMs: timeoutMs })
  const override = { ...host.addBundle('b', archive ?? pageArchive('page b')), ...fields }
  // Rows without a reply pass an empty script, and the host then serves the archive registered for
  // the offer.
  host.script('/bundles/b.tgz', reply ? [reply] : [])

  // A failed check resolves with an error state instead of rejecting, so callers have to look at
  // the state.
  expect(await updater.check({ override })).toMatchObject({ state: 'error', error: expect.stringContaining(text) })
  expect(updater.applyPending()).toBe(false)
  expect(nextPage()).toBe('shipped')
  // The whole user data folder is listed, not just the versions. An empty `renderer` folder may
  // stay, but no partial download, staged file or record.
  expect(readdirSync(dirname(layout.root), { recursive: true }).filter((name) => name !== 'renderer')).toEqual([])
})

test.each([
  ['a recall', false],
  ['an offer of the shipped page', true],
])('%s gives the active bundle up at once, and a parked one too', async (_, isOffer) => {
  const { updater, offer, activate, nextPage, requestReload } = await setUp()
  // Null is an answer in itself, meaning that no bundle should be active. Leaving the offer out
  // would ask the backend instead.
  const override = isOffer ? offer(SHIPPED) : null
  await updater.check({ override: offer('a') })
  // Nothing is active yet, so dropping the parked bundle finishes the matter and there is nothing
  // to apply.
  expect(await updater.check({ override })).toEqual({ state: 'idle', bundleVersion: null, error: null })
  expect(updater.applyPending()).toBe(false)

  await activate('a')
  // Here the window still shows `a`, so the result is `ready` with no bundle: the way back is
  // parked like an update. The record on disk is given up at once, and a restart before the reload
  // already loads the shipped page.
  expect(await updater.check({ override })).toEqual({ state: 'ready', bundleVersion: null, error: null })
  expect(nextPage()).toBe('shipped')
  expect(updater.applyPending()).toBe(true)
  expect(updater.status().state).toBe('reverted')
  // One reload for activating `a` and one for going back.
  expect(requestReload).toHaveBeenCalledTimes(2)
})

test('a bundle that crashed or needs a newer application is not fetched; another offer lifts the refusal', async () => {
  const { updater, offer, host, layout } = await setUp()
  writeRefusedBundle(layout, 'a')
  expect((await updater.check({ override: offer('a') })).state).toBe('idle')
  // The application is 1.2.3, so a bundle that needs 1.3.0 is passed over. Its offer still lifts
  // the refusal of `a`, which is why it has to come second.
  expect((await updater.check({ override: { ...offer('b'), min_app_version: '1.3.0' } })).state).toBe('idle')
  expect(host.paths()).toEqual([])
  expect(readRefusedBundle(layout)).toBeNull()
})

test('in development no bundle is fetched', async () => {
  const { updater, offer, host } = await setUp({ allowOverrides: false })
  expect((await updater.check({ override: offer('a') })).state).toBe('idle')
  expect(host.paths()).toEqual([])
})

test('a bundle that cannot be activated is not reported as applied, and stays parked', async () => {
  const { updater, offer, layout, requestReload, host } = await setUp()
  await updater.check({ override: offer('a') })
  // A folder where the active record belongs makes writing that record fail.
  mkdirSync(layout.active)
  expect(updater.applyPending()).toBe(false)
  expect(updater.status().error).toMatch(/^Could not activate the new renderer: /)
  expect(requestReload).not.toHaveBeenCalled()
  // The bundle is still parked after the failure, so the next check is `ready` without a second
  // download.
  expect((await updater.check({ override: offer('a') })).state).toBe('ready')
  expect(host.paths()).toHaveLength(1)
})

test.each<[string, (payload: object) => BackendResult, string, string | null]>([
  ['signed', (payload) => answered(signEnvelope(payload)), 'ready', null],
  ['unchanged', () => ({ ok: 'not-modified', status: 304 }), 'idle', null],
  ['out of reach', () => failed(0), 'error', 'Could not reach the update service.'],
  ['rubbish', () => answered(signEnvelope({})), 'error', 'The update manifest was not in a shape we recognise.'],
  [
    'forged',
    (payload) => answered(signEnvelope(payload, FORGER)),
    'error',
    'The update manifest signature did not verify (bad-signature).',
  ],
])('a check without an offer asks for the manifest, which is %s', async (_, answer, state, error) => {
  // The reply is built when the backend is called. By then `setUp` has returned, so `offer`,
  // declared on the next line, is available.
  const { backend, calls } = scriptedBackend(() => answer({ server_time_ms: 1, renderer: offer('a') }))
  const { updater, offer } = await setUp({ backend })
  expect(await updater.check()).toMatchObject({ state, error })
  // Exactly one request is expected, and it carries the application's version.
  expect(calls).toMatchObject([{ path: '/updates/renderer?app_version=1.2.3' }])
})
