/** `use` goes to the agent word for word; `colorMapId` is the image of a tested cartoon tile. */
type SurfaceRow = [id: string, tags: string, material: string, color: string, use: string, colorMapId?: string]

// biome-ignore format: a table, one recipe a line
const ROWS: SurfaceRow[] = [
  ['ground/grass', 'lawn meadow field turf', 'Grass', '#6aa84f', 'Large ground and hills. Slightly lighter than the terrain base so props stand out.', '132444257682451'],
  ['ground/dirt', 'soil earth path trail', 'Ground', '#8a6a46', 'Paths, farms and dig sites. Pair with Grass edges.', '97201058801286'],
  ['ground/mud', 'swamp wet mud', 'Mud', '#5b4636', 'Swamps and puddle edges.', '136973526854181'],
  ['ground/sand', 'beach desert dune', 'Sand', '#e6cf8f', 'Beaches and deserts. Warm, low contrast.', '80262508104112'],
  ['ground/snow', 'winter white', 'Snow', '#dce6f0', 'Snow caps and winter ground. Keep slightly blue, never pure white: lighter values blow out to a flat white.', '76545472136678'],
  ['ground/ice', 'frozen glacier winter', 'Ice', '#a9dcf0', 'Frozen lakes and ice walls.', '91763365024212'],
  ['ground/gravel', 'pebble road stones small', 'Pebble', '#9a9a94', 'Gravel paths and yards.'],
  ['ground/lava', 'magma volcano fire hell', 'CrackedLava', '#e8581c', 'Lava floors and volcano props. Add a PointLight for glow.', '89481018721034'],
  ['ground/leaves', 'forest foliage jungle bush', 'LeafyGrass', '#4f8f3a', 'Forest floors and hedges.', '11362012769'],
  ['ground/asphalt', 'road street tarmac', 'Asphalt', '#3d4046', 'Roads and parking. Add yellow and white stripe Parts for lanes.', '8474554323'],
  ['ground/pavement', 'sidewalk path plaza', 'Pavement', '#a8a8a2', 'Sidewalks and plazas.'],
  ['stone/rock', 'boulder cliff mountain stone', 'Rock', '#7d7d7a', 'Cliffs and boulders.', '8474587647'],
  ['stone/cobblestone', 'cobble street old town', 'Cobblestone', '#8c8c88', 'Old streets and town squares.', '107252864605178'],
  ['stone/castle', 'castle wall fortress medieval stonework', 'Brick', '#7d848e', 'Castle and fort walls. Add Part trim on top for battlements.', '128845221840062'],
  ['stone/granite', 'granite stone counter', 'Granite', '#8b8b92', 'Polished or heavy stonework.'],
  ['stone/slate', 'slate dark stone roof floor', 'Slate', '#5b5f66', 'Dark floors and cave walls.', '8474569343'],
  ['stone/marble', 'marble white palace lobby', 'Marble', '#e9e6df', 'Lobbies, temples and palaces.'],
  ['stone/limestone', 'limestone sandstone ruin temple', 'Limestone', '#d9ccae', 'Ruins and desert buildings.'],
  ['wood/planks', 'floor wood boards deck cabin', 'WoodPlanks', '#b9854f', 'Floors, docks and cabins. Run planks along the longest side.', '126653388489974'],
  ['wood/dark_planks', 'dark wood tavern', 'WoodPlanks', '#6b4a2f', 'Taverns and interiors.'],
  ['wood/logs', 'wood beam log trunk', 'Wood', '#8a5a33', 'Beams, posts and fences.', '11362201215'],
  ['built/brick_red', 'brick wall house building', 'Brick', '#b5523b', 'House and shop walls.'],
  ['built/concrete', 'concrete wall modern city', 'Concrete', '#b4b4b0', 'Modern buildings and floors.', '11362525345'],
  ['built/tiles', 'tile ceramic bathroom kitchen', 'CeramicTiles', '#9ec9e0', 'Bathrooms, kitchens and pools.', '124045333489692'],
  ['built/roof', 'roof shingles tiles clay', 'ClayRoofTiles', '#c0573b', 'Roofs. Use RoofShingles for a darker, flatter roof.', '126581732075427'],
  ['built/metal', 'metal steel plate industrial', 'Metal', '#9aa3ad', 'Machines, doors and rails.', '102487140174751'],
  ['built/diamond_plate', 'diamond tread plate floor industrial', 'DiamondPlate', '#a7adb4', 'Industrial floors and ramps.'],
  ['built/rust', 'rust corroded old metal scrap', 'CorrodedMetal', '#8a5636', 'Old machines, junkyards and shipwrecks.'],
  ['built/glass', 'glass window pane', 'Glass', '#bfe3f2', 'Windows. Set Transparency 0.4 to 0.6 and Reflectance low.'],
  ['fabric/cloth', 'cloth fabric tent flag curtain', 'Fabric', '#d9c9a3', 'Tents, flags and curtains.'],
  ['fabric/carpet', 'carpet rug floor', 'Carpet', '#8f2f35', 'Rugs and hotel floors.'],
  ['fabric/leather', 'leather seat belt', 'Leather', '#7a4a2b', 'Seats, bags and armor trim.'],
  ['fun/plastic', 'toy plastic cartoon smooth', 'SmoothPlastic', '#e5484d', 'Toy-like props and UI-adjacent 3D. Pick one saturated colour per object.'],
  ['fun/neon', 'glow neon light sign', 'Neon', '#0f8f82', 'Glowing signs and pickups. Use sparingly. Neon renders full-bright, so pick a darker colour than the one you want to see.'],
  ['fun/gold', 'gold shiny treasure coin', 'Metal', '#e6b422', 'Treasure and rewards. Metal plus Reflectance 0.3 and a warm colour.'],
]

/** Recipes that fit a search equally well keep this order. */
export const SURFACE_RECIPES = ROWS.map(([id, tags, material, color, use, colorMapId]) => ({
  id,
  tags,
  material,
  color,
  use,
  colorMapId,
}))

/**
 * Derived from the mapped table, so a column added to the row type and to the mapping shows up
 * here by itself. Every field except colorMapId is a plain string: the compiler does not check a
 * material name or a colour. colorMapId is present as a key on each recipe but undefined where the
 * row ends early, as for ground/gravel, so readers must test its value and not whether the key
 * exists. Tell recipes apart by id, not by material: stone/castle and built/brick_red are both
 * Brick and differ in colour and tile.
 */
export type SurfaceRecipe = (typeof SURFACE_RECIPES)[number]
