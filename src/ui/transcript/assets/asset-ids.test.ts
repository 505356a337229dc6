import { expect, test } from 'vitest'
import { assetIdsAmong, parseSearchAssetResultIds, parseToolAssetIds } from './asset-ids.ts'

test('ids are distinct positive whole numbers, six at most', () => {
  expect(assetIdsAmong(['12', 12, 0, -3, 1.5, 2 ** 60, true, null, 3, 4, 5, 6, 7, 8])).toEqual([12, 3, 4, 5, 6, 7])
})

test.each([
  ['{"results": [{"id": 1}, {"assetId": "2"}, {"id": 1}, {"id": -5}, null]}', [1, 2]],
  ['{"results": 4}', []],
  ['Found 3 assets', []],
])('the search result %s', (text, ids) => {
  expect(parseSearchAssetResultIds(text)).toEqual(ids)
})

test.each([
  [{ asset_ids: [9, 8], asset_id: 7 }, 'asset 1234567', [9, 8, 7]],
  [{}, 'Inserted asset 1234567, then Asset  765432.', [1234567, 765432]],
  [{}, 'asset 1234', []],
])('a call with %j that answered "%s"', (input, text, ids) => {
  expect(parseToolAssetIds(input, text)).toEqual(ids)
})
