import type { AssetCard } from '../../shared/assets.ts'
import { type Outcome, refuse } from '../../shared/outcome.ts'
import { fieldsOf, isPositiveInteger, isRecord } from '../../shared/outside-data.ts'
import { cutHead } from '../../shared/text.ts'
import { networkErrorMessage } from '../network-error.ts'
import { type AssetDetails, assetCard, normalizeDetails } from './asset-details.ts'

type Json = Record<string, unknown>

const ECONOMY_API = 'https://economy.roblox.com/v2/assets'
const CATALOG_API = 'https://catalog.roblox.com/v1/catalog/items/details'
const THUMBNAILS_API = 'https://thumbnails.roblox.com/v1/assets'
const HEADERS = { accept: 'application/json', 'user-agent': 'Orvane/1.0' }
const DETAILS_TIMEOUT_MS = 15_000
const THUMBNAILS_TIMEOUT_MS = 4_000
const ASSET_PREVIEW_MAX = 6

/** Looks assets up at Roblox. Nothing here throws: what does not answer is left out. */
export function createAssetLookup({ fetch = globalThis.fetch } = {}) {
  async function fetchEconomyDetails(assetId: number): Promise<Outcome<{ data: Json }>> {
    let reply: Response
    let body: string
    try {
      reply = await fetch(`${ECONOMY_API}/${assetId}/details`, {
        headers: HEADERS,
        signal: AbortSignal.timeout(DETAILS_TIMEOUT_MS),
      })
      body = await reply.text()
    } catch (cause) {
      return refuse(`economy details request failed: ${networkErrorMessage(cause)}`)
    }
    const data = parseJson(body)
    if (!reply.ok) {
      const { errors } = fieldsOf(data)
      const { message } = fieldsOf(Array.isArray(errors) && errors[0])
      return refuse(
        `economy details HTTP ${reply.status}: ${typeof message === 'string' ? message : cutHead(body, 300)}`,
      )
    }
    if (data === undefined) return refuse(`economy details returned non-JSON: ${cutHead(body, 200)}`)
    return isRecord(data) ? { ok: true, data } : refuse('economy details returned an unexpected payload')
  }

  /** What the catalog adds; many assets are not in it. */
  async function fetchCatalogEntry(assetId: number): Promise<Json | undefined> {
    try {
      const reply = await fetch(CATALOG_API, {
        method: 'POST',
        headers: { ...HEADERS, 'content-type': 'application/json' },
        body: JSON.stringify({ items: [{ itemType: 'Asset', id: assetId }] }),
        signal: AbortSignal.timeout(DETAILS_TIMEOUT_MS),
      })
      const [entry] = reply.ok ? listIn(await reply.json()) : []
      return entry
    } catch {
      return undefined
    }
  }

  async function details(assetId: number): Promise<Outcome<{ details: AssetDetails }>> {
    if (!isPositiveInteger(assetId)) return refuse('assetId must be a positive integer')
    const economy = await fetchEconomyDetails(assetId)
    if (!economy.ok) return economy
    return { ok: true, details: normalizeDetails(assetId, economy.data, await fetchCatalogEntry(assetId)) }
  }

  async function thumbnails(assetIds: number[], timeoutMs = THUMBNAILS_TIMEOUT_MS): Promise<Map<number, string>> {
    const urls = new Map<number, string>()
    if (assetIds.length === 0) return urls
    try {
      const query = `assetIds=${assetIds.join(',')}&returnPolicy=PlaceHolder&size=420x420&format=Png&isCircular=false`
      const reply = await fetch(`${THUMBNAILS_API}?${query}`, {
        headers: HEADERS,
        signal: AbortSignal.timeout(timeoutMs),
      })
      for (const { targetId, imageUrl, state } of reply.ok ? listIn(await reply.json()) : []) {
        if (typeof targetId === 'number' && typeof imageUrl === 'string' && state === 'Completed') {
          urls.set(targetId, imageUrl)
        }
      }
    } catch (cause) {
      console.warn('[assets] thumbnails not read', { cause })
    }
    return urls
  }

  return {
    details,
    thumbnails,

    /** Cards for the assets that a message names. */
    async preview(ids: number[]): Promise<AssetCard[]> {
      const chosen = [...new Set(ids)]
        .filter(Number.isSafeInteger)
        .filter(isPositiveInteger)
        .slice(0, ASSET_PREVIEW_MAX)
      const [found, urls] = await Promise.all([Promise.all(chosen.map(details)), thumbnails(chosen)])
      return chosen.flatMap((assetId, i) => {
        const answer = found[i]
        return answer?.ok ? assetCard(assetId, answer.details, urls.get(assetId)) : []
      })
    },
  }
}

export type AssetLookup = ReturnType<typeof createAssetLookup>

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

const listIn = (answer: unknown): Json[] =>
  isRecord(answer) && Array.isArray(answer.data) ? answer.data.filter(isRecord) : []
