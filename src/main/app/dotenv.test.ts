/*
 * Writes settings files into fresh temporary folders and checks how they are parsed, decoded and
 * chosen.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { loadDotenv, resolveDotenvPath } from './dotenv.ts'

const newFolder = () => mkdtempSync(join(tmpdir(), 'orvane-dotenv-'))

test('settings are read line by line, and the last line of a name counts', () => {
  const path = join(newFolder(), '.env')
  // The first line has a byte order mark before its #; trimming removes it, so the line still
  // counts as a comment. Only a matching pair of quotes comes off, and a # after a value stays
  // part of it.
  const lines = [
    '\uFEFF# first',
    '',
    'no value here',
    ' PLAIN = a=b # kept ',
    'EMPTY=',
    `DOUBLE=" spaced "`,
    `SINGLE='it''s'`,
    `OPEN="half`,
    `QUOTE="`,
    'TWICE=1',
    'TWICE=2',
  ]
  writeFileSync(path, lines.join('\r\n'))
  expect(Object.fromEntries(loadDotenv(path))).toEqual({
    PLAIN: 'a=b # kept',
    EMPTY: '',
    DOUBLE: ' spaced ',
    SINGLE: "it''s",
    OPEN: '"half',
    QUOTE: '"',
    TWICE: '2',
  })
})

test.each(['little', 'big'])('a file in %s-endian UTF-16 is read', (endian) => {
  const path = join(newFolder(), '.env')
  // Little-endian text with its mark begins with the bytes ff fe; swap16 exchanges each pair in
  // place, which gives fe ff.
  const bytes = Buffer.from('\uFEFFKEY=sk-ü\r\n', 'utf16le')
  writeFileSync(path, endian === 'big' ? bytes.swap16() : bytes)
  expect([...loadDotenv(path)]).toEqual([['KEY', 'sk-ü']])
})

test('a missing file is empty without a word, an unreadable one with a line in the log', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const folder = newFolder()
  expect(loadDotenv(join(folder, '.env')).size).toBe(0)
  expect(warn).not.toHaveBeenCalled()
  // A folder under this name makes the read fail with something other than ENOENT, and that brings
  // the warning.
  mkdirSync(join(folder, '.env'))
  expect(loadDotenv(join(folder, '.env')).size).toBe(0)
  expect(warn.mock.lastCall?.[0]).toContain('[env]')
})

test("the working folder's file is taken before the application's, in development only", () => {
  const [appPath, here] = [newFolder(), newFolder()]
  // The working folder has no file yet, so development falls back as well.
  expect(resolveDotenvPath({ appPath, isPackaged: false }, here)).toBe(join(appPath, '.env'))
  writeFileSync(join(here, '.env'), '')
  expect(resolveDotenvPath({ appPath, isPackaged: false }, here)).toBe(join(here, '.env'))
  expect(resolveDotenvPath({ appPath, isPackaged: true }, here)).toBe(join(appPath, '.env'))
})
