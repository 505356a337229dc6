/** The choice between a few Creator Store assets that the agent can hand to the user. */

import { type Outcome, refuse } from '../../shared/outcome.ts'
import { fieldsOf, isPositiveInteger, isRecord, trimmedText } from '../../shared/outside-data.ts'
import { cutHead } from '../../shared/text.ts'

export const ASSET_PICK_MIN = 2
export const ASSET_PICK_MAX = 4
const PROMPT_MAX = 140
const NAME_MAX = 80
const NOTE_MAX = 120

export interface PickCandidate {
  assetId: number
  name?: string
  note?: string
}

export interface AssetPickRequest {
  prompt?: string
  candidates: PickCandidate[]
  recommendedAssetId: number
}

export function parseAssetPickInput(input: unknown): Outcome<{ value: AssetPickRequest }> {
  const given = fieldsOf(input)
  if (!Array.isArray(given.candidates)) return refuse('candidates must be an array of 2 to 4 asset ids')

  const found = new Map<number, PickCandidate>()
  for (const raw of given.candidates) {
    if (!isRecord(raw)) return refuse('each candidate must be an object with asset_id')
    const assetId = Number(raw.asset_id)
    if (!isPositiveInteger(assetId)) return refuse('each candidate needs a positive integer asset_id')
    if (found.has(assetId)) continue
    const name = cutHead(trimmedText(raw.name), NAME_MAX)
    const note = cutHead(trimmedText(raw.note), NOTE_MAX)
    found.set(assetId, { assetId, ...(name && { name }), ...(note && { note }) })
  }
  const candidates = [...found.values()].slice(0, ASSET_PICK_MAX)
  const [first] = candidates
  if (!first || candidates.length < ASSET_PICK_MIN) {
    return refuse('pick_asset needs at least 2 different candidates; with one, just insert it')
  }

  const recommended = candidates.find(({ assetId }) => assetId === Number(given.recommended_asset_id)) ?? first
  const prompt = cutHead(trimmedText(given.prompt), PROMPT_MAX)
  return { ok: true, value: { ...(prompt && { prompt }), candidates, recommendedAssetId: recommended.assetId } }
}

export type AssetPickOutcome = 'user' | 'timeout' | 'skipped' | 'autopilot'

const HOW_PICKED: Record<AssetPickOutcome, string> = {
  user: 'The user chose',
  timeout: 'No answer arrived in time, so the recommended asset was chosen automatically',
  skipped: 'The user asked you to choose; the recommended asset was selected',
  autopilot: 'Run-everything mode: the recommended asset was selected without asking',
}

export const formatAssetPickResult = (
  { assetId, name }: { assetId: number; name: string },
  outcome: AssetPickOutcome,
): string =>
  `${HOW_PICKED[outcome]}: asset ${assetId} "${name}". Insert exactly this asset with insert_asset (view_assets first if you have not looked at it).`
