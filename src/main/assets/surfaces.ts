import { sum, termScore, termsOf, wordsOf } from './search-words.ts'
import { SURFACE_RECIPES, type SurfaceRecipe } from './surface-recipes.ts'

const DEFAULT_LIMIT = 6

const SYNONYMS = new Map([
  ['floor', 'planks'],
  ['lawn', 'grass'],
  ['road', 'asphalt'],
  ['wall', 'brick'],
  ['steel', 'metal'],
])

/** Any one word of the query is enough. */
function searchSurfaces(query: string, limit: number): SurfaceRecipe[] {
  const terms = termsOf(query, SYNONYMS)
  return SURFACE_RECIPES.map((recipe) => {
    const words = wordsOf(`${recipe.id} ${recipe.tags} ${recipe.material}`)
    return { recipe, score: sum(terms.map((term) => termScore(term, words))) }
  })
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .slice(0, limit)
    .map(({ recipe }) => recipe)
}

function lineOf({ id, material, color, use, colorMapId }: SurfaceRecipe): string {
  const line = `${id} | Material=Enum.Material.${material} | Color=${color} | ${use}`
  if (!colorMapId) return line
  return `${line} | Verified cartoon tile: create a MaterialVariant in MaterialService (BaseMaterial=${material}, ColorMap=rbxassetid://${colorMapId}, unique Name, StudsPerTile 8), set Part.Material=${material}, Part.MaterialVariant=that Name and Part.Color white (the tile already carries the colour; the hex above is the fallback without the tile).`
}

/** The recipes for a surface, as the agent reads them. */
export function findTextures(query: string, limit = DEFAULT_LIMIT): string {
  const recipes = searchSurfaces(query, limit)
  if (recipes.length === 0) {
    return `NO MATCH for "${query}". Use the closest built-in Enum.Material (Plastic, SmoothPlastic, Wood, Concrete, Metal...) with one flat colour. Do not invent an rbxassetid.`
  }
  return `${recipes.map(lineOf).join('\n')}\n\nSet Part.Material and Part.Color (convert hex with Color3.fromHex). Use one recipe per surface type and reuse it, so a build looks consistent.`
}
