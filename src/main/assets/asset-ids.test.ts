import { expect, test } from 'vitest'
import { extractAssetIds } from './asset-ids.ts'

test.each([
  ['rbxassetid://1818, asset id: 4211, `123456789`', [123456789]],
  ['Use rbxassetid://18181818 (see /store/asset/55555 and `18181818`)', [18181818, 55555]],
  ['asset 123456 and ID #7654321, but id 123456', [123456, 7654321]],
  ['rbxassetid://9999999999999999999', []],
])('asset ids in "%s"', (text, ids) => {
  expect(extractAssetIds(text)).toEqual(ids)
})
