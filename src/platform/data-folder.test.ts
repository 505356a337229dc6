import { mkdtempSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { openDataFolder } from './data-folder.ts'

const home = () => mkdtempSync(join(tmpdir(), 'orvane-'))

// Windows has no file modes: there the profile's access list does this.
test.skipIf(process.platform === 'win32')("the machine's other users cannot read a new data folder", () => {
  const { path } = openDataFolder(join(home(), 'Orvane'))
  expect(statSync(path).mode & 0o077).toBe(0)
})

test('a data folder that can be written is used as it is', () => {
  const folder = home()
  writeFileSync(join(folder, 'chats'), 'mine')
  expect(openDataFolder(folder)).toEqual({ path: folder })
  expect(readdirSync(folder)).toEqual(['chats'])
})

test('in place of a data folder that cannot be written there is another', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  // Tests may run as a user whom no file mode holds off, but nobody can make a folder within a file.
  const file = join(home(), 'file')
  writeFileSync(file, '')
  const { path, unwritable } = openDataFolder(join(file, 'Orvane'))
  expect(unwritable).toBe(join(file, 'Orvane'))
  writeFileSync(join(path, 'chats'), '')
})
