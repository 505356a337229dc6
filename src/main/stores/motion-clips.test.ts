/*
 * Puts clip folders on disk by hand and checks what the motion store makes of them: data URLs for
 * a whole clip, null for one that is not. Each case gives an id, the files in its folder and the
 * expected result.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { testDataFolder } from './data-folder-fixture.ts'
import { createMotionStore } from './motion-clips.ts'

const ID = '01234567-89ab-cdef-0123-456789abcdef'
/**
 * Without a `format` the store goes on to look for numbered frames, and `frameCount` makes it ask
 * for `frame-000.png` and `frame-001.png`.
 */
const OLD_META = '{"mimeType":"image/jpeg","frameCount":2}'

const data = testDataFolder()

test.each([
  ['a GIF without a format', ID, { 'meta.json': '{}', 'anim.gif': 'a' }, ['data:image/gif;base64,YQ==']],
  [
    'single frames',
    ID,
    { 'meta.json': OLD_META, 'frame-000.png': 'a', 'frame-001.png': 'b' },
    ['data:image/jpeg;base64,YQ==', 'data:image/jpeg;base64,Yg=='],
  ],
  ['a frame too few', ID, { 'meta.json': OLD_META, 'frame-000.png': 'a' }, null],
  ['a lost GIF', ID, { 'meta.json': '{"format":"gif","frameCount":1}', 'frame-000.png': 'a' }, null],
  ['a broken record', ID, { 'meta.json': '{', 'anim.gif': 'a' }, null],
  ['a path for an id', '../elsewhere', { 'meta.json': '{}', 'anim.gif': 'a' }, null],
])('a stored clip with %s', async (_, id, files, frames) => {
  const dataFolder = data.path()
  // For `../elsewhere` this folder really exists beside `ui-motion`, so null there comes from the
  // id check and not from absent files.
  const folder = join(dataFolder, 'ui-motion', id)
  mkdirSync(folder, { recursive: true })
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text)
  expect(await createMotionStore({ dataFolder }).listMotionFrameDataUrls(id)).toEqual(frames)
})
