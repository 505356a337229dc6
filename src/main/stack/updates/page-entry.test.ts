/*
 * Tests the choice between the shipped page and an installed one on real files, including the boot
 * counter and the revert notice. Each test begins with an empty user data folder. `install` writes
 * a page and its active record, and `load` plays one start of the application. A load counts as a
 * boot attempt unless told otherwise, so the number and order of loads matter.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { markRendererMounted, readBootState, takeRevertNotice } from './boot-guard.ts'
import {
  type ActiveBundle,
  listInstalledVersions,
  pruneVersions,
  type RendererLayout,
  readRefusedBundle,
  rendererLayout,
  writeActiveBundle,
} from './page-bundles.ts'
import { type RendererEntryOptions, resolveRendererEntryDetailed } from './page-entry.ts'

let userDataDir: string
let layout: RendererLayout

beforeEach(() => {
  userDataDir = mkdtempSync(join(tmpdir(), 'orvane-page-'))
  layout = rendererLayout(userDataDir)
  // Silences what the resolver logs when it fails. Such a failure still shows in the result, as
  // the reason `error`.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

/**
 * `change` alters the record alone: the folder and its page always follow `version`, which lets a
 * test make the two disagree.
 */
function install(version: string, change: object = {}) {
  mkdirSync(join(layout.versions, version), { recursive: true })
  writeFileSync(join(layout.versions, version, 'index.html'), '')
  const active: ActiveBundle = {
    bundleVersion: version,
    minAppVersion: '1.0.0',
    entry: 'index.html',
    installedAtMs: 1,
    previousVersion: null,
    installedByAppVersion: '1.4.0',
  }
  // A field changed to undefined is dropped by JSON, so it is absent from the file.
  writeActiveBundle(layout, { ...active, ...change })
}

const load = (options: Partial<RendererEntryOptions> = {}) =>
  resolveRendererEntryDetailed({
    bundledEntry: '/shipped/index.html',
    userDataDir,
    appVersion: '1.4.0',
    isPackaged: true,
    ...options,
  })

test('an installed page is loaded, and given up when it does not start three times in a row', () => {
  install('7.1')
  const installed = join(layout.versions, '7.1', 'index.html')
  expect(load()).toEqual({ path: installed, source: 'override', bundleVersion: '7.1', reason: 'override-active' })
  expect(load().reason).toBe('override-active')
  // A mounted page starts the count afresh. Without this call, the next load would be the third in
  // a row and would revert.
  markRendererMounted(layout)
  expect([load().reason, load().reason]).toEqual(['override-active', 'override-active'])

  expect(load()).toMatchObject({ path: '/shipped/index.html', source: 'bundled', reason: 'crash-loop-revert' })
  expect(readRefusedBundle(layout)).toBe('7.1')
  expect(takeRevertNotice(layout)).toMatchObject({ bundleVersion: '7.1' })
  expect(takeRevertNotice(layout)).toBeNull()
  // The revert also removed the active record, so the next start finds no installed page and does
  // not report a second revert.
  expect(load().reason).toBe('no-override')
})

test('each installed page is counted by itself', () => {
  install('a')
  load()
  load()
  install('b')
  // With a count shared between pages this would be the third attempt, and `b` would be given up
  // before it ever ran.
  expect(load().bundleVersion).toBe('b')
  expect(readBootState(layout)).toEqual({ attempts: 1, bundleVersion: 'b' })
})

test.each([
  ['nothing installed', () => {}, 'no-override'],
  ['a damaged record', () => writeFileSync(layout.active, '{'), 'no-override'],
  ['an entry outside its folder', () => install('a', { entry: '../a/index.html' }), 'no-override'],
  ['no word on the previous version', () => install('a', { previousVersion: undefined }), 'no-override'],
  ['an unsafe version name', () => install('a', { bundleVersion: '..' }), 'no-override'],
  ['an installation by another version', () => install('a', { installedByAppVersion: '1.3.0' }), 'app-version-changed'],
  ['an installation by nobody', () => install('a', { installedByAppVersion: null }), 'app-version-changed'],
  ['a page for later versions', () => install('a', { minAppVersion: '1.5.0-beta.1' }), 'incompatible-app-version'],
  ['a page that is gone', () => install('a', { entry: 'gone.html' }), 'missing-bundle'],
])('with %s the shipped page is loaded', (_, prepare, reason) => {
  // The folder must exist first, as the damaged record and the boot file are written straight into
  // it.
  mkdirSync(layout.root)
  // Two attempts are already on record, so one counted by mistake would show up in the file.
  writeFileSync(layout.boot, '{"attempts":2}')
  prepare()
  // The load that must change nothing comes first, since the counted load below may clear the
  // record it depends on.
  expect(load({ countBootAttempt: false })).toMatchObject({ source: 'bundled', reason })
  expect(readFileSync(layout.boot, 'utf8')).toBe('{"attempts":2}')

  expect(load()).toMatchObject({ path: '/shipped/index.html', source: 'bundled', bundleVersion: null, reason })
  // With no installed page to try, the count returns to zero and belongs to no bundle.
  expect(JSON.parse(readFileSync(layout.boot, 'utf8'))).toEqual({ attempts: 0, bundleVersion: null })
  if (reason === 'app-version-changed') expect(existsSync(layout.active)).toBe(false)
})

test('development always loads the shipped page', () => {
  // The record suits the running version, so `isPackaged` is all that keeps this page from
  // loading.
  install('a')
  expect(load({ isPackaged: false }).source).toBe('bundled')
})

test('only the versions to keep stay installed', () => {
  for (const version of ['1', '2', '3']) install(version)
  pruneVersions(layout, ['3', '2'])
  // Sorted because the order of a directory listing is not guaranteed.
  expect(listInstalledVersions(layout).sort()).toEqual(['2', '3'])
})
