import { expect, test, vi } from 'vitest'
import { createAssetLookup } from './asset-lookup.ts'

test.each([
  ['is no asset', 0, undefined, 'assetId must be a positive integer'],
  [
    'is unknown',
    7,
    Response.json({ errors: [{ message: 'Not here' }] }, { status: 404 }),
    'economy details HTTP 404: Not here',
  ],
  ['gets a page', 7, new Response('<html>'), 'economy details returned non-JSON: <html>'],
  ['gets a list', 7, Response.json([]), 'economy details returned an unexpected payload'],
  ['gets no answer', 7, undefined, 'economy details request failed: offline'],
])('details of an id that %s', async (_, id, reply, error) => {
  const fetch = async () => {
    if (!reply) throw new Error('offline')
    return reply
  }
  expect(await createAssetLookup({ fetch }).getAssetDetails(id)).toEqual({ ok: false, error })
})

test('a preview shows the assets that Roblox knows', async () => {
  const fetch = vi.fn(async (input: string | URL | Request) => {
    const url = String(input)
    if (url.includes('thumbnails')) {
      return Response.json({
        data: [
          { targetId: 5, imageUrl: 'https://pictures/5', state: 'Completed' },
          { targetId: 7, imageUrl: 'https://pictures/7', state: 'Pending' },
        ],
      })
    }
    if (url.includes('catalog')) throw new Error('offline')
    return url.includes('/6/')
      ? new Response('', { status: 500 })
      : Response.json({ Name: url.match(/\d+(?=\/details)/)?.[0] })
  })
  const lookup = createAssetLookup({ fetch })
  expect(await lookup.previewAssets([0, -3, 2.5])).toEqual([])
  expect(fetch).not.toHaveBeenCalled()
  expect(await lookup.previewAssets([5, 6, 5, 7])).toMatchObject([
    { assetId: 5, name: '5', thumbnailUrl: 'https://pictures/5' },
    { assetId: 7, name: '7' },
  ])
})
