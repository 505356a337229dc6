import { z } from 'zod'
import { type AssetDetails, isPictureless, priceOf } from '../../assets/asset-details.ts'
import { expectedId, tool } from '../tool.ts'
import { errorResult, joinFacts, resultWithImages } from '../tool-result.ts'
import type { Toolbox } from '../toolbox.ts'

const VIEW_ASSETS_MAX = 4

/** True of nearly every asset, and so left out. */
const ROUTINE_WARNING = /^(?:contains scripts \(typical|producttype|free \/ public)/i

const parseViewAssetIds = (ids: number[]) => [...new Set(ids)].filter((id) => Number.isSafeInteger(id) && id > 0)

function describeAsset(id: number, details: AssetDetails): string {
  const { name, creator, assetType, isFree, ratings, safetyWarnings } = details
  return joinFacts(
    `${id}: "${name || 'Unnamed'}"`,
    `by ${creator.name || 'unknown'}${creator.verified ? ' (verified)' : ''}`,
    assetType,
    !isFree && (priceOf(details) ?? 'price unknown'),
    ratings?.likes !== undefined && `${ratings.likes} likes`,
    safetyWarnings.filter((warning) => !ROUTINE_WARNING.test(warning)).join('; '),
    isPictureless(assetType) &&
      'no picture: judge by name, creator and description; listen via the Creator Store page, and confirm TimeLength after insert',
  )
}

export const viewAssetsTool = ({ services: { assets }, caps }: Toolbox) =>
  tool({
    description:
      "Look at one to four ids from search_asset before choosing or inserting. Returns each one's creator (verified or not), type and price, and you see its thumbnail; sounds and animations have no picture, only the facts. This is the only detail tool: search_asset gives ids and names, this shows which asset actually looks right.",
    input: {
      asset_ids: z.array(expectedId()).min(1).max(VIEW_ASSETS_MAX).describe('1 to 4 asset ids from search_asset.'),
    },
    async run({ asset_ids }) {
      const ids = parseViewAssetIds(asset_ids)
      if (ids.length === 0) return errorResult('view_assets needs 1 to 4 positive asset ids.')
      const viewed = await Promise.all(
        ids.map(async (id) => {
          const found = await assets.getAssetDetails(id)
          if (!found.ok) return { id, line: `${id}: not found or not readable (${found.error})`, hasPicture: true }
          return { id, line: describeAsset(id, found.details), hasPicture: !isPictureless(found.details.assetType) }
        }),
      )
      const pictureIds = viewed.filter(({ hasPicture }) => hasPicture && caps.vision !== false).map(({ id }) => id)
      const thumbnails = await assets.fetchAssetImageBlocks(pictureIds)
      return resultWithImages(
        viewed.map(({ line }) => line).join('\n'),
        thumbnails.map(({ assetId, image }) => ({ label: `Thumbnail of ${assetId}`, image })),
      )
    },
  })
