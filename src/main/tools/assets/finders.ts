/*
 * Turns what the model can name, a plain word or an asset id, into values it can write into
 * properties. Looks and surfaces are looked up from the words alone, while icons and image ids
 * also need the connected Studio. The handlers leave the search to the asset modules and shape the
 * outcome as text; a word or id that leads nowhere is mostly an ordinary answer with advice, not
 * an error.
 */
import { z } from 'zod'
import { digitsOf, MAX_IDS, resolveImageIds } from '../../assets/image-ids.ts'
import { findLook } from '../../assets/looks.ts'
import { findTextures } from '../../assets/surfaces.ts'
import { type ToolGroup, tool } from '../tool.ts'
import { errorResult, outcomeResult, textResult } from '../tool-result.ts'
import type { Toolbox } from '../toolbox.ts'

/**
 * Checked before a handler runs, so no finder sees an empty query or one longer than 60
 * characters. A query of punctuation alone still gets through.
 */
const plainWords = z.string().min(1).max(60)
/**
 * A limit left out reaches the finder as undefined and the finder applies its own default. The
 * defaults named in the descriptions below are mere text and have to be kept in step with it.
 */
const limitOf = (most: number) => z.int().min(1).max(most).optional()

/** The tools that turn a plain word, or the id of a decal, into values for properties. */
export const finderTools = ({ studio, services }: Toolbox): ToolGroup => ({
  find_look: tool({
    description:
      'Get a whole-scene lighting look by plain name (sunny, realistic, sunset, night, spooky, snow, candy) as one Luau snippet of Lighting, Atmosphere, Bloom and ColorCorrection values; realistic, sunset and night also set a photographic cloud sky. It changes nothing itself. Run the snippet once with execute_luau in Edit mode, then look at a screenshot. Use it once per place and keep the same look for the whole place.',
    input: { query: plainWords.describe('A mood or a time of day, e.g. "spooky" or "sunset".') },
    run: ({ query }) => textResult(findLook(query)),
  }),

  find_textures: tool({
    description:
      'Look up a surface by plain name (grass, wood floor, castle wall, lava, metal) and get a recipe: the Enum.Material and a starting Color3 hex. Use it for every ground, wall, floor and prop surface instead of guessing, and reuse the same recipe for the same surface type. NO MATCH means the closest built-in material with one flat colour; never invent an asset id. Not for icons.',
    input: {
      query: plainWords.describe('The surface in one or two plain words.'),
      limit: limitOf(10).describe('Default 6.'),
    },
    run: ({ query, limit }) => textResult(findTextures(query, limit)),
  }),

  find_icons: tool({
    description:
      "Look up an icon by name in Orvane's own icon pack (coins, gems, weapons, food, UI buttons, pets, arrows, settings …) and get ready image ids for ImageLabel.Image and ImageButton.Image. Use one or two plain words. Results are one per subject, plain before outline. This is the only icon source: never draw a glyph. The pack is still small, so on NO MATCH try one other plain word, then one search_asset or a clearly named placeholder ImageLabel.",
    input: {
      query: plainWords.describe('One or two plain words, e.g. "coin".'),
      limit: limitOf(12).describe('Default 8.'),
    },
    // The services outlive a single call, so icon ids resolved once are reused by later searches.
    // This lookup can fail in Studio, so its outcome may become an error result.
    run: async ({ query, limit }) => outcomeResult(await services.findIcons(studio, query, limit)),
  }),

  resolve_image_ids: tool({
    description:
      'Toolbox and Creator Store ids are usually Decal ids. Written into ImageLabel.Image, ImageButton.Image or Decal.Texture they render nothing and raise no error, so resolve them with this tool first and use the returned content id. Accepts decal and image ids, up to 20 per call.',
    input: { asset_ids: z.array(z.string()).min(1).max(MAX_IDS).describe('Numeric ids from search_asset') },
    async run({ asset_ids }) {
      // This fails as a whole, for example when no entry contains a numeric id. Single ids that
      // lead nowhere are just absent from the map.
      const resolved = await resolveImageIds(studio, asset_ids)
      if (!resolved.ok) return errorResult(resolved.error)
      // The map is keyed by digits, so the same id written twice, with and without a prefix, gives
      // one line.
      const lines = [...resolved.map].map(([id, texture]) => `${id} → ${texture}`)
      const missing = asset_ids.filter((id) => !resolved.map.has(digitsOf(id)))
      const missingNote = missing.length > 0 ? `\n\nCould not resolve: ${missing.join(', ')}` : ''
      // Some resolved ids are enough for a normal list with the rest named below it. Past this
      // line the map is empty, so every id given is missing and the note always has text.
      if (lines.length > 0) return textResult(lines.join('\n') + missingNote)
      return textResult(
        `No ids resolved.${missingNote}\nThe asset may be private, moderated or not an image: pick a different hit from search_asset, or draw the element in code.`,
      )
    },
  }),
})
