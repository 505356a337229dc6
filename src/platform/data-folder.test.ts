import { mkdtempSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writableFolder } from './data-folder.ts'

// Windows has no file modes: there the profile's access list does this.
test.skipIf(process.platform === 'win32')("the machine's other users cannot read a new data folder", () => {
  const folder = writableFolder(join(mkdtempSync(join(tmpdir(), 'orvane-')), 'Orvane'))
  expect(statSync(folder).mode & 0o077).toBe(0)
})
