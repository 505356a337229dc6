import { assetIdsAmong, parseSearchAssetResultIds, parseToolAssetIds } from '../assets/asset-ids.ts'
import { toolInput } from '../tool-call.ts'
import { type ActionOp, isDiscarded } from './action-op.ts'
import { showsAsFailed } from './tools.ts'

const NAMES_ASSETS = new Set(['view_assets', 'insert_asset', 'pick_asset'])

/** The Creator Store assets that a call found, looked at or put into the place. */
export function assetThumbIds(op: ActionOp): number[] {
  const { tool, call, result } = op
  if (isDiscarded(op) || showsAsFailed(tool, result?.toolError)) return []
  if (tool === 'search_asset') return parseSearchAssetResultIds(result?.text ?? '')
  return NAMES_ASSETS.has(tool) ? parseToolAssetIds(toolInput(call), result?.text) : []
}

/** The first few assets of a whole run. */
export const aggregateAssetThumbIds = (ops: readonly ActionOp[]): number[] => assetIdsAmong(ops.flatMap(assetThumbIds))
