import { STORE_ASSETS } from '../../studio/store-assets.ts'
import { thumbnail } from './pictures.ts'
import { idsIn, type Route, refusal } from './routes.ts'

const ASSET_TYPE_IDS = { Image: 1, Audio: 3, Model: 10, Decal: 13 }
const VERIFIED_CREATORS = ['Roblox', 'Greenwood']

const assetOf = (id: number) => STORE_ASSETS.find((asset) => asset.id === id)

export const economyRoutes: Route[] = [
  [
    /^\/v2\/assets\/(\d+)\/details$/,
    (_, id) => {
      const asset = assetOf(Number(id))
      if (!asset) return refusal(400, 20, 'No Product Info found')
      const { name, about, type, creator, price = null, cents } = asset
      const HasVerifiedBadge = VERIFIED_CREATORS.includes(creator)
      return {
        body: {
          AssetId: asset.id,
          ProductType: 'User Product',
          Name: name,
          Description: about,
          AssetTypeId: ASSET_TYPE_IDS[type],
          Creator: { Id: 1, Name: creator, CreatorType: 'User', CreatorTargetId: 1, HasVerifiedBadge },
          PriceInRobux: price,
          IsForSale: price !== null,
          IsPublicDomain: price === null && cents === undefined,
        },
      }
    },
  ],
]

/** The Creator Store itself, which alone knows prices in dollars. */
export const toolboxRoutes: Route[] = [
  [
    /^\/toolbox-service\/v2\/assets\/(\d+)$/,
    (_, id) => {
      const asset = assetOf(Number(id))
      if (!asset) return refusal(404, 0, 'Asset not found')
      const quantity = { significand: asset.cents ?? 0, exponent: -2 }
      return {
        body: {
          creator: { name: asset.creator, verified: VERIFIED_CREATORS.includes(asset.creator) },
          creatorStoreProduct: { purchasePrice: { currencyCode: 'USD', quantity }, purchasable: true },
          asset: { id: asset.id, name: asset.name, description: asset.about, assetTypeId: ASSET_TYPE_IDS[asset.type] },
        },
      }
    },
  ],
]

const CSRF_TOKEN = 'stand-in-token'

/** The catalog is the avatar shop: it lists no asset of the Creator Store. */
export const catalogRoutes: Route[] = [
  [
    /^\/v1\/catalog\/items\/details$/,
    ({ headers }) =>
      headers['x-csrf-token'] === CSRF_TOKEN
        ? { body: { data: [] } }
        : { ...refusal(403, 0, 'Token Validation Failed'), headers: { 'x-csrf-token': CSRF_TOKEN } },
  ],
]

export const assetThumbnailRoutes: Route[] = [
  [
    /^\/v1\/assets$/,
    ({ query: { assetIds, size } }) => {
      const data = idsIn(assetIds).map((id) =>
        assetOf(id) ? thumbnail(id, size) : { targetId: id, state: 'Error', imageUrl: '', version: '' },
      )
      return { body: { data } }
    },
  ],
]
