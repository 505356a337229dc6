/** A small Creator Store. Studio searches and inserts these, and the stand-in web tells about the same ones. */

export interface StoreAsset {
  id: number
  name: string
  type: 'Model' | 'Decal' | 'Image' | 'Audio'
  creator: string
  about: string
  /** In Robux; free when both prices are left out. */
  price?: number
  /** In cents of a US dollar. */
  cents?: number
  /** InsertService refuses it, because the game's creator does not own it. */
  isRestricted?: true
  /** Which builder of `luau/assets.luau` makes a model's contents. */
  build?: 'tree' | 'fountain' | 'sword'
}

// biome-ignore format: a table, one asset a line
export const STORE_ASSETS: StoreAsset[] = [
  { id: 401001, name: 'Oak Tree', type: 'Model', creator: 'Greenwood', about: 'A low-poly oak for parks and forests.', build: 'tree' },
  { id: 401002, name: 'Pine Tree', type: 'Model', creator: 'Greenwood', about: 'A tall pine.', build: 'tree' },
  { id: 401003, name: 'Stone Fountain', type: 'Model', creator: 'TownParts', about: 'A fountain with moving water. Contains scripts.', build: 'fountain' },
  { id: 401004, name: 'Knight Sword', type: 'Model', creator: 'Armory', about: 'A sword that players can hold.', build: 'sword' },
  { id: 401005, name: 'Golden Tree', type: 'Model', creator: 'LuxuryBuilds', about: 'A tree of gold.', price: 120, build: 'tree' },
  { id: 401006, name: 'Harbour Kit', type: 'Model', creator: 'LuxuryBuilds', about: 'Piers, boats and lamps.', cents: 499 },
  { id: 402001, name: 'Coin', type: 'Decal', creator: 'IconSmith', about: 'A gold coin seen from the front.' },
  { id: 402003, name: 'Heart', type: 'Decal', creator: 'IconSmith', about: 'A red heart.' },
  { id: 402005, name: 'Shop Sign', type: 'Decal', creator: 'TownParts', about: 'A painted sign for a shop.', isRestricted: true },
  { id: 402007, name: 'Tree Icon', type: 'Image', creator: 'IconSmith', about: 'A tree as a flat icon.' },
  { id: 403001, name: 'Coin Pickup', type: 'Audio', creator: 'Roblox', about: 'A short bright chime.' },
  { id: 403002, name: 'Door Creak', type: 'Audio', creator: 'Roblox', about: 'An old door that opens.' },
  { id: 403003, name: 'Forest Birds', type: 'Audio', creator: 'Roblox', about: 'Birds in the trees, to be looped.' },
]
