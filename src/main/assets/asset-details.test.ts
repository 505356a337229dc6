import { expect, test } from 'vitest'
import { assetCard, normalizeDetails } from './asset-details.ts'

test.each([
  [{ IsForSale: false }, {}, { isFree: false }, { priceText: 'Price unknown' }],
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
