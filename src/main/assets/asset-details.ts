/** What Roblox tells everybody about an asset of its Creator Store. */

import type { AssetCard } from '../../shared/assets.ts'
import { fieldsOf } from '../../shared/outside-data.ts'

const ASSET_TYPE_NAMES: Partial<Record<number, string>> = {
  1: 'Image',
  2: 'TShirt',
  3: 'Audio',
  4: 'Mesh',
  5: 'Lua',
  8: 'Hat',
  10: 'Model',
  11: 'Shirt',
  12: 'Pants',
  13: 'Decal',
  17: 'Head',
  18: 'Face',
  19: 'Gear',
  24: 'Animation',
  34: 'GamePass',
  38: 'Plugin',
  40: 'MeshPart',
  41: 'HairAccessory',
  42: 'FaceAccessory',
  43: 'NeckAccessory',
  44: 'ShoulderAccessory',
  45: 'FrontAccessory',
  46: 'BackAccessory',
  47: 'WaistAccessory',
  48: 'ClimbAnimation',
  49: 'DeathAnimation',
  50: 'FallAnimation',
  51: 'IdleAnimation',
  52: 'JumpAnimation',
  53: 'RunAnimation',
  54: 'SwimAnimation',
  55: 'WalkAnimation',
  61: 'EmoteAnimation',
  62: 'Video',
}

export interface AssetDetails {
  assetId: number
  name: string
  description: string
  assetTypeId: number | null
  creator: { id?: number; name: string; type?: string; verified?: boolean }
  safetyWarnings: string[]
  assetType?: string
  /** In Robux. */
  price?: number
  /** In the currency of its seller, as "$4.99": models are sold for dollars. */
  storePrice?: string
  isFree: boolean
  ratings?: { likes?: number; dislikes?: number }
}

type Json = Record<string, unknown>

/** The first of the values that has the type; an empty text counts. */
const firstNumber = (...values: unknown[]) =>
  values.find((value): value is number => typeof value === 'number' && Number.isFinite(value))
const firstText = (...values: unknown[]) => values.find((value): value is string => typeof value === 'string')
const firstBoolean = (...values: unknown[]) => values.find((value): value is boolean => typeof value === 'boolean')

const contains = (value: unknown, word: string) => typeof value === 'string' && value.toLowerCase().includes(word)

function deriveSafetyWarnings(economy: Json, catalog: Json): string[] {
  const warnings: string[] = []
  if (economy.AssetTypeId === 10 || contains(economy.ProductType, 'model')) {
    warnings.push(
      'Contains scripts (typical for Models — inspect after inserting)',
      'ProductType suggests a model — inspect structure after inserting',
    )
  }
  const price = firstNumber(economy.PriceInRobux)
  if (economy.IsPublicDomain === true || (economy.IsForSale === true && !price)) {
    warnings.push('Free / public-domain listing')
  }
  if (contains(economy.Name, 'script') || contains(economy.Description, 'script')) {
    warnings.push('Contains scripts (name/description heuristic)')
  }
  for (const record of [economy, catalog]) {
    for (const key of ['ModerationStatus', 'ItemStatus', 'itemStatus', 'SaleLocationType']) {
      const value = record[key]
      if (typeof value === 'string' && value && !/^(?:approved|ok)$/i.test(value)) warnings.push(`${key}: ${value}`)
      if (Array.isArray(value) && value.length > 0) warnings.push(`${key}: ${value.join(', ')}`)
    }
  }
  return [...new Set(warnings)]
}

/** Whether the economy API leaves the price open. It knows only what is free and what costs Robux. */
export const needsStorePrice = (economy: Json): boolean =>
  economy.IsPublicDomain !== true && firstNumber(economy.PriceInRobux) === undefined

/** A price as the Creator Store writes it: 499 times ten to the power of -2 dollars. */
function storePriceOf(product: Json): { amount: number; text: string } | undefined {
  const { currencyCode, quantity } = fieldsOf(product.purchasePrice)
  const { significand, exponent = 0 } = fieldsOf(quantity)
  if (product.purchasable === false || typeof significand !== 'number' || typeof exponent !== 'number') return undefined
  const amount = significand * 10 ** exponent
  return { amount, text: currencyCode === 'USD' ? `$${amount.toFixed(2)}` : `${amount.toFixed(2)} ${currencyCode}` }
}

export function normalizeDetails(
  assetId: number,
  economy: Json,
  catalog: Json = {},
  storeProduct: Json = {},
): AssetDetails {
  const creator = fieldsOf(economy.Creator)
  const assetTypeId = firstNumber(economy.AssetTypeId)
  const price = firstNumber(economy.PriceInRobux, catalog.price, catalog.lowestPrice)
  const hasOwnPrice = firstNumber(economy.PriceInRobux, catalog.price) !== undefined
  const storePrice = hasOwnPrice ? undefined : storePriceOf(storeProduct)
  const likes = firstNumber(catalog.favoriteCount, catalog.likersCount, economy.FavoritedCount)
  const dislikes = firstNumber(catalog.dislikeCount, economy.DislikeCount)
  return {
    assetId: firstNumber(economy.AssetId) ?? assetId,
    name: firstText(economy.Name, catalog.name) ?? '',
    description: firstText(economy.Description, catalog.description) ?? '',
    assetTypeId: assetTypeId ?? null,
    creator: {
      id: firstNumber(creator.Id, creator.CreatorTargetId, catalog.creatorTargetId),
      name: firstText(creator.Name, catalog.creatorName) ?? '',
      type: firstText(creator.CreatorType, catalog.creatorType),
      verified: firstBoolean(creator.HasVerifiedBadge, catalog.creatorHasVerifiedBadge),
    },
    safetyWarnings: deriveSafetyWarnings(economy, catalog),
    assetType: ASSET_TYPE_NAMES[assetTypeId ?? 0] ?? (firstText(catalog.itemType) || undefined),
    price,
    ...(storePrice && storePrice.amount > 0 && { storePrice: storePrice.text }),
    isFree:
      economy.IsPublicDomain === true ||
      price === 0 ||
      (storePrice ? storePrice.amount === 0 : economy.IsForSale === true && !hasOwnPrice),
    ...((likes !== undefined || dislikes !== undefined) && { ratings: { likes, dislikes } }),
  }
}

export const isPictureless = (assetType?: string): boolean => assetType === 'Audio' || assetType === 'Animation'

/** Undefined where Roblox does not tell the price. */
export function priceOf({ isFree, price, storePrice }: AssetDetails): string | undefined {
  if (isFree) return 'Free'
  return storePrice ?? (price === undefined ? undefined : `${price} Robux`)
}

export const assetBrowserUrl = (assetId: number): string => `https://create.roblox.com/store/asset/${assetId}`

/** One asset as a card. What Roblox did not tell is called unknown, so that nobody takes it for free or harmless. */
export function assetCard(assetId: number, details?: AssetDetails, thumbnailUrl?: string): AssetCard {
  return {
    assetId,
    name: details?.name || `Asset ${assetId}`,
    creator: details?.creator.name || 'Unknown creator',
    verified: details?.creator.verified === true,
    priceText: details ? (priceOf(details) ?? 'Price unknown') : 'Price and scripts unknown',
    ...(thumbnailUrl && { thumbnailUrl }),
    hasScripts: details?.safetyWarnings.some((warning) => /contains scripts/i.test(warning)) ?? false,
    recommended: false,
    browserUrl: assetBrowserUrl(assetId),
    ...(details?.assetType && { assetType: details.assetType }),
  }
}
