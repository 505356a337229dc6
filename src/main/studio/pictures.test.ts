import sharp from 'sharp'
import { expect, test } from 'vitest'
import { describeCaptureShape, extractMcpImage, imageSizeFromBase64, isBlankPicture } from './pictures.ts'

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

test('a picture is blank only when it shows nothing at all', async () => {
  const isBlank = (data: string) => isBlankPicture([{ type: 'image', data, mimeType: 'image/jpeg' }])
  expect(await isBlank(await picture('jpeg'))).toBe(true)
  expect(await isBlank(await picture('png'))).toBe(true)

  const lamp = {
    input: { create: { width: 6, height: 6, channels: 3, background: 'white' } },
    top: 900,
    left: 1500,
  } as const
  const night = await sharp(Buffer.from(await picture('png'), 'base64'))
    .composite([lamp])
    .jpeg()
    .toBuffer()
  expect(await isBlank(night.toString('base64'))).toBe(false)
  expect(await isBlank('bm8gcGljdHVyZSBhdCBhbGw=')).toBe(false)
})
