/** The id is "category/subject/variant"; the decal must be public on Roblox, so that every Studio can load it. */
export type IconPackRow = readonly [id: string, name: string, decalId: string]

/** The icons that are uploaded so far. A new one gets its row here once it has a decal id; the order does not matter. */
export const packRows: readonly IconPackRow[] = [
  ['animal/bunny/bunny_1st', 'Bunny 1st', '108237851448279'],
  ['animal/bunny/bunny_1st_outline', 'Bunny 1st Outline', '91311815347769'],
  ['currency/coin/coin_black', 'Coin Black', '99039932946336'],
  ['currency/coin/golden_coin_1st', 'Golden Coin 1st', '124740317515084'],
  ['currency/crystal/crystal_blue', 'Crystal Blue', '132123226670015'],
  ['currency/ingot/gold_1st', 'Gold 1st', '134877519106934'],
  ['exclusive/vip/vip_1st', 'VIP 1st', '133284773639364'],
  ['item/coil/yellow_coil_2nd_1', 'Yellow Coil 2nd_1', '98656515875391'],
  ['item/lock/unlock_1st', 'Unlock 1st', '90646995888141'],
]
