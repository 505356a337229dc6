import sharp from 'sharp'
import { expect, test, vi } from 'vitest'
import { encodeClip, imageToGifFrame } from './gif.ts'

async function frameOf(width: number, height: number) {
  const picture = sharp({ create: { width, height, channels: 3, background: 'red' } })
  return imageToGifFrame((await picture.jpeg().toBuffer()).toString('base64'))
}

test('a capture is scaled down, and one that is no use is dropped', async () => {
  vi.spyOn(console, 'warn').mockImplementationOnce(() => {})
  const frame = await frameOf(1920, 1080)
  expect([frame?.width, frame?.height, frame?.rgba.length]).toEqual([400, 225, 400 * 225 * 4])
  expect([...(frame?.rgba.slice(0, 4) ?? [])]).toEqual([254, 0, 0, 255])
  expect(await frameOf(300, 6)).toBeUndefined()
  expect(await imageToGifFrame('bm8gcGljdHVyZQ==')).toBeUndefined()
})

test.each([
  [[8, 8, 8], 900, [100, 100, 100]],
  [[8, 8, 8], 30_000, [150, 150, 150]],
  [[8, 9, 8, 8, 8], 100, [50, 50, 50, 50]],
  [[8, 9, 9, 8], 900, undefined],
])('frames of the widths %j, taken in %i ms', async (widths, elapsedMs, delays) => {
  const frames = widths.map((width) => ({ width, height: 8, rgba: new Uint8Array(width * 8 * 4).fill(255) }))
  const clip = await encodeClip(frames, elapsedMs)
  const gif = clip && (await sharp(clip.bytes, { animated: true }).metadata())
  expect(gif).toEqual(delays && expect.objectContaining({ format: 'gif', loop: 0, delay: delays }))
  expect(clip?.frameCount).toBe(delays?.length)
})

test('a small thing in front of a plain background keeps its colour', async () => {
  const [width, height] = [400, 225]
  const isCoin = (pixel: number) => Math.hypot((pixel % width) - 130, pixel / width - 90) < 6
  const rgba = new Uint8Array(width * height * 4).map((_, at) => (at % 4 === (isCoin(at >> 2) ? 0 : 2) ? 255 : 0))
  const clip = await encodeClip(
    [0, 1, 2].map(() => ({ rgba, width, height })),
    900,
  )
  const last = await sharp(clip?.bytes, { page: 2 }).removeAlpha().raw().toBuffer()
  const coin = (90 * width + 130) * 3
  expect([...last.subarray(0, 3), ...last.subarray(coin, coin + 3)]).toEqual([0, 0, 255, 255, 0, 0])
})
