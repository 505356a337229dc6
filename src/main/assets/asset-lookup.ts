import type { AssetCard } from '../../shared/assets.ts'
import { type Outcome, refuse } from '../../shared/outcome.ts'
import { fieldsOf, isPositiveInteger, isRecord, parseJson, recordsIn } from '../../shared/outside-data.ts'
import { cutHead } from '../../shared/text.ts'
import { networkErrorMessage } from '../network-error.ts'
import type { WebReply } from '../web.ts'
import { type AssetDetails, assetCard, normalizeDetails } from './asset-details.ts'
import { askRoblox, downloadRobloxImage, refusalDetail, robloxUrl } from './roblox-web.ts'

type Json = Record<string, unknown>

const THUMBNAILS_TIMEOUT_MS = 4_000
const ASSET_PREVIEW_MAX = 6

const rowsOf = (reply: WebReply): Json[] => recordsIn(fieldsOf(reply.ok && parseJson(reply.body)).data)

/** Looks assets up at Roblox. Nothing here throws: what does not answer is left out. */
export function createAssetLookup({ fetch = globalThis.fetch } = {}) {
  async function fetchEconomyDetails(assetId: number): Promise<Outcome<{ data: Json }>> {
    const reply = await askRoblox(fetch, robloxUrl('economy', `/v2/assets/${assetId}/details`))
    if (!reply.answered) return refuse(`economy details request failed: ${networkErrorMessage(reply.cause)}`)
    if (!reply.ok) return refuse(`economy details HTTP ${reply.status}: ${refusalDetail(reply.body, 300)}`)
    const data = parseJson(reply.body)
    if (data === undefined) return refuse(`economy details returned non-JSON: ${cutHead(reply.body, 200)}`)
    return isRecord(data) ? { ok: true, data } : refuse('economy details returned an unexpected payload')
  }

  /** What the catalog adds; many assets are not in it. */
  async function fetchCatalogEnrichment(assetId: number): Promise<Json | undefined> {
    const body = { items: [{ itemType: 'Asset', id: assetId }] }
    return rowsOf(await askRoblox(fetch, robloxUrl('catalog', '/v1/catalog/items/details'), { body }))[0]
  }

  async function getAssetDetails(assetId: number): Promise<Outcome<{ details: AssetDetails }>> {
    if (!isPositiveInteger(assetId)) return refuse('assetId must be a positive integer')
    const economy = await fetchEconomyDetails(assetId)
    if (!economy.ok) return economy
    return { ok: true, details: normalizeDetails(assetId, economy.data, await fetchCatalogEnrichment(assetId)) }
  }

  async function fetchAssetThumbnails(assetIds: number[], timeoutMs = THUMBNAILS_TIMEOUT_MS) {
    const urls = new Map<number, string>()
    if (assetIds.length === 0) return urls
    const query = `assetIds=${assetIds.join(',')}&returnPolicy=PlaceHolder&size=420x420&format=Png&isCircular=false`
    const reply = await askRoblox(fetch, robloxUrl('thumbnails', `/v1/assets?${query}`), { timeoutMs })
    if (!reply.answered) console.warn('[assets] thumbnails not read', { cause: networkErrorMessage(reply.cause) })
    for (const { targetId, imageUrl, state } of rowsOf(reply)) {
      if (typeof targetId === 'number' && typeof imageUrl === 'string' && state === 'Completed') {
        urls.set(targetId, imageUrl)
      }
    }
    return urls
  }

  return {
    getAssetDetails,
    fetchAssetThumbnails,

    /** The thumbnails themselves, in the order of the ids. */
    async fetchAssetImageBlocks(assetIds: number[]) {
      const urls = await fetchAssetThumbnails(assetIds)
      const downloads = assetIds.map(async (assetId) => {
        const url = urls.get(assetId)
        const image = url && (await downloadRobloxImage(fetch, url))
        return image ? [{ assetId, image }] : []
      })
      return (await Promise.all(downloads)).flat()
    },

    /** Cards for the assets that a message names. */
    async previewAssets(ids: number[]): Promise<AssetCard[]> {
      const chosen = [...new Set(ids)]
        .filter(Number.isSafeInteger)
        .filter(isPositiveInteger)
        .slice(0, ASSET_PREVIEW_MAX)
      const [found, urls] = await Promise.all([Promise.all(chosen.map(getAssetDetails)), fetchAssetThumbnails(chosen)])
      return chosen.flatMap((assetId, i) => {
        const answer = found[i]
        return answer?.ok ? assetCard(assetId, answer.details, urls.get(assetId)) : []
      })
    },
  }
}

export type AssetLookup = ReturnType<typeof createAssetLookup>
