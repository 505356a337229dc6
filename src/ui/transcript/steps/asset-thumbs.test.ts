/*
 * Checks which asset ids a run shows as thumbnails, using calls and results built from fixtures.
 */
import { expect, test } from 'vitest'
import { call, failure, result } from '../../testing/log-rows-fixture.ts'
import { aggregateAssetThumbIds } from './asset-thumbs.ts'
import { buildActionOp } from './step-model.ts'

/**
 * Builds a search call whose result lists the given ids.
 */
const found = (...ids: number[]) =>
  buildActionOp(call('search_asset'), result(JSON.stringify({ results: ids.map((id) => ({ id })) })))

test('a run shows the first six assets of its calls, each once', () => {
  // Joined in order, the calls give 1, 2, 3, 4, 9, 3, 4, 5, 6. The repeated 3 and 4 drop out, and
  // 6 would be the seventh.
  const inserted = buildActionOp(call('insert_asset', { asset_id: 9 }), result())
  expect(aggregateAssetThumbIds([found(1, 2, 3, 4), inserted, found(3, 4, 5, 6)])).toEqual([1, 2, 3, 4, 9, 5])
})

test('what was turned down or failed shows nothing, nor does a tool without assets', () => {
  const insert = call('insert_asset', { asset_id: 9 })
  // The last call has an asset_id, but script_read is not among the tools that name assets.
  const ops = [
    buildActionOp(insert, failure('no such asset')),
    buildActionOp({ ...insert }, result('Rejected by user')),
    buildActionOp(call('script_read', { asset_id: 9 }), result('asset 1234567')),
  ]
  expect(aggregateAssetThumbIds(ops)).toEqual([])
})
