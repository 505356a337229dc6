import { expect, test } from 'vitest'
import { isAllowedImageMime, normalizeImageMime } from './image-types.ts'

test.each([
  ['IMAGE/JPEG; q=1', true, 'image/jpeg'],
  ['image/jpg', true, 'image/jpeg'],
  ['image/webp', true, 'image/webp'],
  ['image/svg+xml', false, 'image/png'],
])('the type %s', (mime, allowed, normal) => {
  expect([isAllowedImageMime(mime), normalizeImageMime(mime)]).toEqual([allowed, normal])
})
