import { cpSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { version } from '../package.json'
import { readActiveBundle, rendererLayout, writeActiveBundle } from '../src/main/stack/updates/page-bundles.ts'
import { startApplication } from './application.ts'
import { openedPage } from './opened-page.ts'

/** The shipped page once more, as an update that fails as soon as it draws. */
function installBrokenPage(dataFolder: string) {
  const layout = rendererLayout(dataFolder)
  const folder = join(layout.versions, '2.0.0')
  cpSync(join(import.meta.dirname, '../dist/page'), folder, { recursive: true })
  writeFileSync(join(folder, 'broken.js'), 'matchMedia = () => { throw new Error("This update is broken.") }')
  const entry = join(folder, 'index.html')
  writeFileSync(
    entry,
    readFileSync(entry, 'utf8').replace('</title>', '</title><script defer src="broken.js"></script>'),
  )
  writeActiveBundle(layout, {
    bundleVersion: '2.0.0',
    minAppVersion: version,
    entry: 'index.html',
    installedAtMs: Date.now(),
    previousVersion: null,
    installedByAppVersion: version,
  })
  return layout
}

test('an installed page that cannot draw itself gives way to the shipped one at its third start', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'orvane-broken-page-'))
  const layout = installBrokenPage(dataFolder)
  const { end } = startApplication({ dataFolder })
  onTestFinished(() => void end('SIGKILL'))

  const page = await openedPage(join(dataFolder, 'browser'))
  for (let start = 1; start <= 2; start++) {
    await page.getByText('This update is broken.').waitFor()
    await page.evaluate('document.body.id = "old"')
    await page.getByRole('button', { name: 'Reload' }).click()
    await page.locator('body:not(#old)').waitFor()
  }
  await page.getByRole('heading', { name: 'Let’s get set up' }).waitFor()
  expect(readActiveBundle(layout)).toBeNull()
})
