import sharp from 'sharp'
import { expect, test } from 'vitest'
import { describeCaptureShape, extractMcpImage, imageSizeFromBase64 } from './pictures.ts'

const picture = async (format: 'png' | 'jpeg') => {
  const image = sharp({ create: { width: 1920, height: 1080, channels: 3, background: 'teal' } })
  return (await image.toFormat(format).toBuffer()).toString('base64')
}

test('a capture is described by its own size', async () => {
  const note =
    'Viewport capture 1920x1080 (1.78:1), set by the size of the Studio window; close to a normal window shape. Judge layout against the aspect ratio players will use, not this window.'
  expect(describeCaptureShape(imageSizeFromBase64(await picture('png'), 'image/png'))).toBe(note)
  expect(describeCaptureShape(imageSizeFromBase64(await picture('jpeg')))).toBe(note)
  expect(imageSizeFromBase64(await picture('jpeg'), 'image/png')).toBeUndefined()
  expect(imageSizeFromBase64('bm8gcGljdHVyZSBhdCBhbGw=')).toBeUndefined()
  expect(describeCaptureShape({ width: 1000, height: 1000 })).toContain('tall or square')
  expect(describeCaptureShape({ width: 2400, height: 1000 })).toContain('very wide')
})

test('the first picture that holds data is taken', () => {
  const source = { data: 'b', media_type: 'image/jpeg' }
  expect(extractMcpImage([{ type: 'image', data: '' }, null, { type: 'image', source }])).toEqual({
    base64: 'b',
    mimeType: 'image/jpeg',
  })
  expect(extractMcpImage([{ type: 'text', text: 'x' }])).toBeUndefined()
})
