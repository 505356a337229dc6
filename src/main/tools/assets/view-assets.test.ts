import { expect, test } from 'vitest'
import { openWebTools } from '../web-tools-fixture.ts'

test('each asset gets a line, and a thumbnail when it has a picture', async () => {
  const { web, ask } = await openWebTools()
  web.script('catalog.roblox.com/v1/catalog/items/details', [{}, { body: { data: [{ favoriteCount: 9 }] } }])
  expect(await ask('view_assets', { asset_ids: [401005, 401005, -1] })).toBe(
    '401005: "Golden Tree" · by LuxuryBuilds · Model · 120 Robux · 9 likes\nThumbnail of 401005:\n<image>',
  )
  expect((await ask('view_assets', { asset_ids: [403001, 77, 401003] })).split('\n')).toEqual([
    '403001: "Coin Pickup" · by Roblox (verified) · Audio · no picture: judge by name, creator and description; listen via the Creator Store page, and confirm TimeLength after insert',
    '77: not found or not readable (economy details HTTP 400: No Product Info found)',
    '401003: "Stone Fountain" · by TownParts · Model · Contains scripts (name/description heuristic)',
    'Thumbnail of 401003:',
    '<image>',
  ])
  expect(await ask('view_assets', { asset_ids: [0] })).toBe('Error: view_assets needs 1 to 4 positive asset ids.')
})

test('no thumbnail is asked for when the model has no vision', async () => {
  const { web, ask } = await openWebTools({ caps: { vision: false } })
  expect(await ask('view_assets', { asset_ids: [401001] })).toBe('401001: "Oak Tree" · by Greenwood (verified) · Model')
  expect(web.requests.map(({ host }) => host)).not.toContain('thumbnails.roblox.com')
})

test.each([
  ['a PNG', {}, 'image/png'],
  ['a JPEG', { body: Buffer.from([0xff, 0xd8, 0xff, 0xe0]) }, 'image/jpeg'],
  ['a WebP', { body: 'RIFF....WEBPVP8 ' }, 'image/webp'],
  ['missing', { status: 404, body: 'Not found' }, undefined],
  ['empty', { body: '' }, undefined],
  ['a web page', { body: '\n<!doctype html>' }, undefined],
  ['a refusal with status 200', { body: 'Blocked by your school' }, undefined],
  ['too large', { body: Buffer.alloc(2_000_000, '\x89PNG', 'latin1') }, undefined],
])('a thumbnail that is %s', async (_, reply, mimeType) => {
  const { web, call } = await openWebTools()
  web.script('tr.rbxcdn.com/401001/420/420/Image/Png/noFilter', [reply])
  const { content, isError } = await call('view_assets', { asset_ids: [401001] })
  expect(isError).toBeFalsy()
  expect(content.find((block) => block.type === 'image')?.mimeType).toBe(mimeType)
})

test.each([
  ['a price in dollars', {}, '401006: "Harbour Kit" · by LuxuryBuilds · Model · $4.99'],
  [
    'no price, as it is not for sale',
    { body: { creatorStoreProduct: { purchasable: false, purchasePrice: { quantity: { significand: 0 } } } } },
    '401006: "Harbour Kit" · by LuxuryBuilds · Model · price unknown',
  ],
  ['no readable price', { status: 429 }, '401006: "Harbour Kit" · by LuxuryBuilds · Model · price unknown'],
])('an asset with %s is not taken for free', async (_, reply, line) => {
  const { web, ask } = await openWebTools({ caps: { vision: false } })
  web.script('apis.roblox.com/toolbox-service/v2/assets/401006', [reply])
  expect(await ask('view_assets', { asset_ids: [401006] })).toBe(line)
})

test('Roblox is asked for the same assets once in ten minutes, and soon again when it refused', async () => {
  const { web, clock, ask } = await openWebTools({ caps: { vision: false } })
  const lookups = () => web.requests.filter(({ host }) => host === 'economy.roblox.com').length
  const asset_ids = [401001, 401002, 401003, 401005]
  const [first, second] = await Promise.all([ask('view_assets', { asset_ids }), ask('view_assets', { asset_ids })])
  expect(second).toBe(first)
  clock.time += 9 * 60_000
  expect(await ask('view_assets', { asset_ids })).toBe(first)
  expect(lookups()).toBe(4)

  clock.time += 2 * 60_000
  web.script('economy.roblox.com/v2/assets/401001/details', [{ status: 429, body: '' }])
  const look = () => ask('view_assets', { asset_ids: [401001] })
  expect(await look()).toContain('HTTP 429')
  expect(await look()).toContain('HTTP 429')
  expect(lookups()).toBe(5)
  clock.time += 30_000
  expect(await look()).toContain('Oak Tree')
})

test('the model sees a thumbnail that Roblox had still to draw', async () => {
  const { web, clock, ask } = await openWebTools()
  const pending = { targetId: 401002, state: 'Pending', imageUrl: '' }
  const drawn = {
    targetId: 401001,
    state: 'Completed',
    imageUrl: 'https://tr.rbxcdn.com/401001/420/420/Image/Png/noFilter',
  }
  web.script('thumbnails.roblox.com/v1/assets', [{ body: { data: [drawn, pending] } }, { body: { data: [pending] } }])
  expect(await ask('view_assets', { asset_ids: [401001, 401002] })).toMatch(
    /Thumbnail of 401001:\n<image>\nThumbnail of 401002:\n<image>$/,
  )
  expect(clock.waits).toEqual([1000, 2000])
  expect(web.requests.filter(({ path }) => path === '/v1/assets').map(({ query }) => query.assetIds)).toEqual([
    '401001,401002',
    '401002',
    '401002',
  ])
})
