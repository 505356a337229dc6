import { expect, test, vi } from 'vitest'
import { assetCard, createAssetLookup, normalizeDetails } from './asset-details.ts'

test.each([
  [{ IsForSale: false }, {}, { isFree: false }, { priceText: 'Free' }],
  [{ IsForSale: true }, {}, { isFree: true, safetyWarnings: ['Free / public-domain listing'] }, { priceText: 'Free' }],
  [{ PriceInRobux: 25, IsForSale: true }, {}, { isFree: false, price: 25 }, { priceText: '25 Robux' }],
  [{ AssetTypeId: 10 }, {}, { assetType: 'Model' }, { hasScripts: true }],
  [
    { AssetTypeId: 13, Name: 'My Script' },
    {},
    { assetType: 'Decal', safetyWarnings: ['Contains scripts (name/description heuristic)'] },
    { hasScripts: true, name: 'My Script' },
  ],
  [
    { ModerationStatus: 'Approved', Name: '' },
    { ItemStatus: ['New', 'Sale'], name: 'Oak', itemType: 'Asset' },
    { assetType: 'Asset', safetyWarnings: ['ItemStatus: New, Sale'] },
    { name: 'Asset 7', creator: 'Unknown creator' },
  ],
])('the record %j with %j', (economy, catalog, details, card) => {
  const found = normalizeDetails(7, economy, catalog)
  expect(found).toMatchObject(details)
  expect(assetCard(7, found)).toMatchObject(card)
})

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
  expect(await createAssetLookup({ fetch }).details(id)).toEqual({ ok: false, error })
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
  expect(await lookup.preview([0, -3, 2.5])).toEqual([])
  expect(fetch).not.toHaveBeenCalled()
  expect(await lookup.preview([5, 6, 5, 7])).toMatchObject([
    { assetId: 5, name: '5', thumbnailUrl: 'https://pictures/5' },
    { assetId: 7, name: '7' },
  ])
})
