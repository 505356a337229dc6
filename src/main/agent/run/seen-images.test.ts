/*
 * Runs one mixed tool result, and one plain text, through saveSeenImages with a fake store that
 * refuses a single picture.
 */
import { expect, test } from 'vitest'
import { saveSeenImages } from './seen-images.ts'

const image = (source: object) => ({ type: 'image', source })

test('the pictures of a tool result are kept, other blocks are not', async () => {
  const save = (base64: string) => {
    // The refused picture stands before the last one, which shows that a failure does not end the
    // loop.
    if (base64 === 'full') throw new Error('disk full')
    return { id: `id-${base64}` }
  }
  const content = [
    { type: 'text', text: 'Here:' },
    image({ type: 'base64', data: 'one', media_type: 'image/jpeg' }),
    image({ type: 'url', url: 'https://pictures/1' }),
    image({ type: 'base64', data: 'full' }),
    image({ type: 'base64', data: 'two' }),
  ]
  // The second picture names no media type, so it gets the default.
  expect(await saveSeenImages(content, save)).toEqual([
    { id: 'id-one', mimeType: 'image/jpeg' },
    { id: 'id-two', mimeType: 'image/png' },
  ])
  expect(await saveSeenImages('text', save)).toEqual([])
})
