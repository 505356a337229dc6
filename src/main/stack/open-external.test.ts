/*
 * Runs `wrapOpenExternal` with a fake browser and real files, to show that keeping the browser
 * closed does not stop the recording.
 */
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { wrapOpenExternal } from './open-external.ts'

test('addresses are recorded, and the browser stays closed when told to', async () => {
  // The folder 'new' does not exist yet, so the wrapper has to create it.
  const record = join(mkdtempSync(join(tmpdir(), 'orvane-')), 'new', 'opened.txt')
  const env: NodeJS.ProcessEnv = { TESSELYN_CAPTURE_EXTERNAL: record }
  const browser = vi.fn(async () => {})
  const open = wrapOpenExternal(browser, env)
  await open('https://a.example/')
  // Set after wrapping: the environment is read at each call, and spaces around the value are
  // ignored.
  env.TESSELYN_SKIP_SYSTEM_BROWSER = ' 1 '
  await open('https://b.example/')
  expect(readFileSync(record, 'utf8')).toBe('https://a.example/\nhttps://b.example/\n')
  expect(browser.mock.calls).toEqual([['https://a.example/']])
})

test('a record that cannot be written does not stop the opening', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const browser = vi.fn(async () => {})
  // This test file stands where a folder is needed, so creating the folder fails.
  await wrapOpenExternal(browser, { TESSELYN_CAPTURE_EXTERNAL: `${import.meta.filename}/opened.txt` })(
    'https://a.example/',
  )
  expect(browser).toHaveBeenCalledOnce()
})
