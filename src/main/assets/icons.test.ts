/*
 * Pins the order, synonyms and per-subject choice of the icon search against a small fixed pack,
 * so that new icons in the real pack cannot shift the results.
 */
import { expect, test } from 'vitest'
import type { IconPackRow } from './icon-pack.ts'
import { searchIcons } from './icons.ts'

const PACK = [
  'item/location_pin/location_pin_1st',
  'item/lock/unlock_1st',
  'item/lock/lock_1st',
  'animal/cat/golden_cat_1st',
  'animal/cat/cat_1st_outline',
  'animal/cat/cat_black',
  'animal/cat/cat_1st',
  'exclusive/aura/aura_1st',
  'exclusive/aura_2/aura_1st',
  'ui/shopping_cart/shopping_cart_1st',
].map((id): IconPackRow => [id, id.split('/')[2] ?? '', '1'])

// "cat" also finds location_pin, because "location" contains it, but for 1 point instead of 3.
// Under "aura", aura_2 comes first because its "_" sorts as a space, before "/".
test.each([
  ['cat', ['animal/cat/cat_1st', 'item/location_pin/location_pin_1st']],
  ['Gold cat', ['animal/cat/golden_cat_1st']],
  ['cat outline', ['animal/cat/cat_1st_outline']],
  ['lock', ['item/lock/lock_1st']],
  ['aura', ['exclusive/aura_2/aura_1st', 'exclusive/aura/aura_1st']],
  ['cart', ['ui/shopping_cart/shopping_cart_1st']],
  ['constructor', []],
  ['?!', []],
])('the icons for "%s"', (query, ids) => {
  expect(searchIcons(query, 8, PACK).map(({ id }) => id)).toEqual(ids)
})
