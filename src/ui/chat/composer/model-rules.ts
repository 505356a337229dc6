import {
  FREE_PICKER_MODEL_ID,
  isFreeUsageModel,
  type ModelChoice,
  modelCostTier,
  RECOMMENDED_PICKER_MODEL_ID,
} from '../../../shared/models.ts'
import type { LogEntry } from '../../transcript/log-entry.ts'

function rankOf({ id }: ModelChoice): number {
  if (id === RECOMMENDED_PICKER_MODEL_ID) return 0
  if (isFreeUsageModel(id)) return 1
  return id === FREE_PICKER_MODEL_ID ? 3 : 2
}

/** The order of the menu: models for most users first, those for developers last. */
export const orderedModels = (models: readonly ModelChoice[]): ModelChoice[] =>
  models.toSorted((a, b) => rankOf(a) - rankOf(b))

/** The word for each cost tier. Free models have none. */
const COST_WORDS = [undefined, 'Low usage', 'Medium usage', 'High usage']

export const costWordOf = (model: ModelChoice): string | undefined => COST_WORDS[modelCostTier(model)]

/** Whether the model has seen a picture here, of the user or of a tool. */
export const holdsPictures = ({ attachments, seenImages }: LogEntry): boolean =>
  Boolean(attachments?.length || seenImages?.length)

/** How long providers keep a prompt cache. */
const CACHE_HOT_TTL_MS = 5 * 60_000
/** A shorter chat is read again at little cost. */
const CACHE_HOT_MIN_CONTEXT_TOKENS = 20_000

interface PromptCache {
  lastTurn?: { modelId: string; finishedAt: number }
  nextModelId: string
  contextTokens?: number
  now: number
}

/** Whether a switch to this model throws away a warm prompt cache. */
export function isCacheHot({ lastTurn, nextModelId, contextTokens = 0, now }: PromptCache): boolean {
  if (!lastTurn || lastTurn.modelId === nextModelId || contextTokens < CACHE_HOT_MIN_CONTEXT_TOKENS) return false
  const ageMs = now - lastTurn.finishedAt
  return ageMs >= 0 && ageMs < CACHE_HOT_TTL_MS
}
