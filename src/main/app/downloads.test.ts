/*
 * Saves into a real temporary folder whose Downloads folder is created by the first save.
 */
import { mkdtempSync, readdirSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { saveDownload } from './downloads.ts'

test('a file goes into the folder for downloads alone, and replaces none', async () => {
  const home = mkdtempSync(join(tmpdir(), 'orvane-'))
  const folder = join(home, 'Downloads')
  expect(await saveDownload(folder, 'chat.md', 'one')).toEqual({ ok: true, path: join(folder, 'chat.md') })
  // The ../ is dropped, so the name meets the first file and gets a number.
  expect(await saveDownload(folder, '../chat.md', 'two')).toEqual({ ok: true, path: join(folder, 'chat (2).md') })
  expect(readFileSync(join(folder, 'chat.md'), 'utf8')).toBe('one')
  expect(readdirSync(home)).toEqual(['Downloads'])
  // A file stands where the folder should be, so creating it fails.
  expect(await saveDownload(join(folder, 'chat.md'), 'chat.md', 'three')).toMatchObject({ ok: false })
})
