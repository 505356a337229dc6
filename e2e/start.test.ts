/*
 * Starts the application as a process and checks what it does when its surroundings fail it.
 * Without a usable browser it must end by itself with code 1 and a line in the log. In the other
 * tests the window must open all the same; it is reached through the browser folder inside the
 * data folder, and SIGTERM must then end the process with code 0.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { startApplication } from './application.ts'
import { openedPage } from './opened-page.ts'

test.each([
  ['no browser is installed', '', 'Orvane needs Chrome, Chromium or Edge'],
  ['the chosen browser does not start', '/nowhere/browser', 'The browser opened no window'],
])('Orvane says so when %s', async (_, TESSELYN_BROWSER, line) => {
  const { ended, log } = startApplication({ env: { TESSELYN_BROWSER, PATH: '' } })
  expect(await ended).toBe(1)
  expect(log.join('\n')).toContain(line)
})

test('a data folder that cannot be written is replaced for the session, and the user told', async () => {
  // A path below a regular file, here this test itself, can never become a folder.
  const { log, end } = startApplication({ dataFolder: join(import.meta.filename, 'orvane'), isOnboarded: false })
  await expect.poll(() => log.join('\n'), { timeout: 10_000 }).toContain('cannot be written')
  // Only the log tells where the substitute folder is.
  const [, substitute = ''] = /keeps its data in (.+)\.$/m.exec(log.join('\n')) ?? []
  const page = await openedPage(join(substitute, 'browser'))
  await page.getByText('Orvane cannot write to its data folder.').waitFor()
  await page.getByRole('button', { name: 'OK' }).click()
  await page.getByText('Let’s get set up').click()
  expect(await end('SIGTERM')).toBe(0)
})

test('files cut short in the data folder do not keep the window from opening', async () => {
  const dataFolder = mkdtempSync(join(tmpdir(), 'orvane-broken-'))
  for (const name of [
    'window-state.json',
    'desktop.json',
    'chat-history.json',
    'projects.json',
    'provider-config.json',
  ]) {
    // Breaks off where a value should follow, so parsing it as JSON throws.
    writeFileSync(join(dataFolder, name), '{"bounds":{"x":')
  }
  const { end } = startApplication({ dataFolder })
  expect(await (await openedPage(join(dataFolder, 'browser'))).title()).toBe('Orvane')
  expect(await end('SIGTERM')).toBe(0)
})
