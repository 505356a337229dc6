/*
 * Runs the screenshot store against a real folder: pictures saved and read back, records that are
 * damaged or odd, and ids that are no media ids. Records and pictures of the later tests are
 * written by hand, since saving would not produce them.
 */
import { mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { testDataFolder } from './data-folder-fixture.ts'
import { createScreenshotStore } from './screenshots.ts'

const folder = testDataFolder()
/**
 * The bytes 254 and 255 are never valid UTF-8, so a detour through text would change them.
 */
const PICTURE = Buffer.from([0, 1, 254, 255]).toString('base64')

// The extension is matched in lower case only: `IMAGE/JPEG` falls through to `png`, yet its type
// comes back as given from the record.
test.each([
  ['image/jpg', 'jpg'],
  ['image/webp', 'webp'],
  ['image/gif', 'gif'],
  ['IMAGE/JPEG', 'png'],
])('a picture of type %s comes back as it was', async (mimeType, ext) => {
  const store = createScreenshotStore({ dataFolder: folder.path() })
  const { id, absPath } = await store.saveUiScreenshot(PICTURE, mimeType)
  expect(absPath).toBe(join(folder.path(), 'ui-screenshots', `${id}.${ext}`))
  expect(await store.readUiScreenshot(id)).toEqual({ mimeType, base64: PICTURE })
  expect(await store.uiScreenshotDataUrl(id)).toBe(`data:${mimeType};base64,${PICTURE}`)
  // The record stays behind; the failed read of the picture alone must lead to null.
  await rm(absPath)
  expect(await store.uiScreenshotDataUrl(id)).toBeNull()
})

// Each field falls back by itself, so a `mimeType` of 7 becomes `image/png`. An `ext` outside the
// list gives null, seen here as undefined through `?.`.
test.each([
  ['{"mimeType":"image/gif","ext":"png"}', 'image/gif'],
  ['{"mimeType":7}', 'image/png'],
  ['damaged', 'image/png'],
  ['{"ext":"exe"}', undefined],
  ['{"ext":"png/../../secret"}', undefined],
])('a picture whose record is %s', async (record, mimeType) => {
  // The capital F checks that ids match in either case.
  const id = '0123abcd-0000-4000-8000-00000000000F'
  await mkdir(join(folder.path(), 'ui-screenshots'))
  await folder.write(`ui-screenshots/${id}.json`, record)
  await folder.write(`ui-screenshots/${id}.png`, 'x')
  expect((await createScreenshotStore({ dataFolder: folder.path() }).readUiScreenshot(id))?.mimeType).toBe(mimeType)
})

test('an id that names another file reads nothing', async () => {
  await mkdir(join(folder.path(), 'ui-screenshots'))
  // `../secret` would find both files, and a record of `{}` falls back to `png`, so only the id
  // check keeps them from being read.
  await folder.write('secret.json', '{}')
  await folder.write('secret.png', 'x')
  const store = createScreenshotStore({ dataFolder: folder.path() })
  for (const id of ['../secret', `${'./'.repeat(13)}../secret`, 'a'.repeat(35), 'a'.repeat(37)]) {
    expect(await store.readUiScreenshot(id)).toBeNull()
  }
})
