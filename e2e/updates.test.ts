import { readdirSync, readFileSync } from 'node:fs'
import { join, relative, sep } from 'node:path'
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { DOWNLOAD_PAGE_URL, UPDATE_HOST } from '../stand-ins/backend/releases.ts'
import { tarGz } from '../stand-ins/backend/tar.ts'
import type { Orvane } from './launch.ts'
import { button, launchForTest } from './test-steps.ts'

const SHIPPED_PAGE = join(import.meta.dirname, '../dist/page')

/** The shipped page as a bundle that runs this script first. */
function bundleWith(script: string): Buffer {
  const files = readdirSync(SHIPPED_PAGE, { recursive: true, withFileTypes: true }).filter((entry) => entry.isFile())
  const entries = files.map(({ parentPath, name }) => {
    const content = readFileSync(join(parentPath, name))
    const withScript = () => String(content).replace('</title>', '</title><script src="update.js"></script>')
    const prefix = relative(SHIPPED_PAGE, parentPath).replaceAll(sep, '/')
    return { prefix, name, content: name === 'index.html' ? withScript() : content }
  })
  return tarGz([...entries, { name: 'update.js', content: script }])
}

async function launchSignedIn() {
  const orvane = await launchForTest({ backend: true })
  await orvane.signIn()
  return orvane
}

async function offer({ backend, stack }: Orvane, renderer_override: object | null) {
  backend.publish({ renderer_override })
  return ((await stack('checkForUpdates')) as { message: string }).message
}

async function reloadBy(page: Page, press: () => Promise<void>) {
  await page.evaluate('document.body.id = "old"')
  await press()
  await page.locator('body:not(#old)').waitFor()
}

async function pressChip(page: Page, label: string) {
  await button(page, `${label} Reload`).click()
  await reloadBy(page, () => button(page, `${label} Confirm reload`).click())
}

const composerOf = (page: Page) => page.getByRole('textbox', { name: 'Message' })
const pageVersion = (page: Page) => page.evaluate('globalThis.pageVersion ?? "shipped"')
const updateEvents = (...launches: Orvane[]) =>
  launches.flatMap(({ analytics }) =>
    analytics.events.map(({ event }) => event).filter((name) => /^update_/.test(name)),
  )

test('a page bundle is applied from the chip, keeps the preferences, outlasts a restart and is taken back', async () => {
  const first = await launchSignedIn()
  const archive = bundleWith('globalThis.pageVersion = "new"')
  const bundle = first.backend.releases.addBundle('r-new', archive)

  first.web.script(`${UPDATE_HOST}/bundles/r-new.tgz`, Array(3).fill({ body: bundleWith('alert("forged")') }))
  expect(await offer(first, bundle)).toBe('The renderer bundle did not match the hash in its manifest.')
  first.web.script(`${UPDATE_HOST}/bundles/r-new.tgz`, [])
  expect(await offer(first, bundle)).toBe('UI update r-new is ready. Use the chip to reload.')
  expect(await pageVersion(first.page)).toBe('shipped')
  await pressChip(first.page, 'Update available')
  // The composer shows only while the page still finds in its storage that the first steps were taken.
  await composerOf(first.page).waitFor()
  expect(await pageVersion(first.page)).toBe('new')
  await first.quit()

  // That backend has ended, so nothing but the data folder says which page to load.
  const env = { TESSELYN_API_BASE_URL: first.backend.url }
  const offline = await launchForTest({ backend: true, dataFolder: first.dataFolder, env })
  expect(await pageVersion(offline.page)).toBe('new')
  await offline.quit()

  // A new backend offers no bundle, which is a recall.
  const last = await launchForTest({ backend: true, dataFolder: first.dataFolder })
  await pressChip(last.page, 'Restore ready')
  await composerOf(last.page).waitFor()
  expect(await pageVersion(last.page)).toBe('shipped')
  const { id } = JSON.parse(readFileSync(join(SHIPPED_PAGE, 'bundle.json'), 'utf8'))
  expect(await offer(last, { ...bundle, bundle_version: id })).toBe("You're up to date.")
  await last.quit()
  expect(updateEvents(first, offline, last)).toEqual(['update_applied', 'update_reverted'])
})

test('a page bundle that cannot draw itself gives way to the shipped page, and is not fetched again', async () => {
  const orvane = await launchSignedIn()
  const { page, backend, web, dataFolder } = orvane
  const archive = bundleWith('matchMedia = () => { throw new Error("This update is broken.") }')
  const bundle = backend.releases.addBundle('r-broken', archive)
  await offer(orvane, bundle)
  await pressChip(page, 'Update available')
  for (let start = 1; start <= 2; start++) {
    await page.getByText('This update is broken.').waitFor()
    await reloadBy(page, () => button(page, 'Reload').click())
  }
  await composerOf(page).waitFor()
  expect(await offer(orvane, bundle)).toBe("You're up to date.")
  expect(web.requests.filter(({ path }) => path.startsWith('/bundles/'))).toHaveLength(1)
  await orvane.quit()

  const next = await launchForTest({ backend: true, dataFolder })
  await next.quit()
  expect(updateEvents(next)).toEqual(['update_reverted'])
})

test('where the desktop cannot install a release, the chip leads to the download page', async () => {
  const { page, backend, stack, opened } = await launchSignedIn()
  backend.releases.publish('99.0.0')
  await stack('checkForUpdates')
  await button(page, 'Update available Download 99.0.0').click()
  await expect.poll(() => opened().at(-1)).toBe(DOWNLOAD_PAGE_URL)
})
