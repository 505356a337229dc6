import { isFilledText } from './outside-data.ts'
import { MODEL_NEEDS_ACCOUNT, MODEL_READS_NO_IMAGES } from './run-failures.ts'

/** The one list of models that a run may use and that the picker offers. Main process and page hold it alike. */

/** One entry of the model catalogue. */
export interface ModelChoice {
  id: string
  label: string
  tooltip?: string
  contextWindow: number
  /** 4 is the strongest. */
  capability: 1 | 2 | 3 | 4
  pricePromptPerMTok: number
  priceCompletionPerMTok: number
  /** False for a model that reads text only. */
  vision?: boolean
  endsAtMs?: number
  maxOutputTokens?: number
}

export const BUILTIN_PICKER_MODELS: readonly ModelChoice[] = [
  {
    id: 'anthropic/claude-opus-5.5',
    label: 'Claude Opus 5.5',
    tooltip: 'For big, tricky builds',
    contextWindow: 1_000_000,
    capability: 4,
    pricePromptPerMTok: 4,
    priceCompletionPerMTok: 20,
  },
  {
    id: 'openai/gpt-6.1-sol',
    label: 'GPT-6.1 Sol',
    tooltip: 'Very capable. Uses your plan fast',
    contextWindow: 1_050_000,
    capability: 4,
    pricePromptPerMTok: 2,
    priceCompletionPerMTok: 10,
  },
  {
    id: 'z-ai/glm-5.3-flash',
    label: 'GLM 5.3 Flash',
    tooltip: 'Best for most work',
    contextWindow: 1_048_576,
    capability: 3,
    pricePromptPerMTok: 0.075,
    priceCompletionPerMTok: 0.25,
  },
  {
    id: 'openai/gpt-6-luna',
    label: 'GPT-6 Luna',
    tooltip: 'Quick, everyday edits',
    contextWindow: 1_050_000,
    capability: 2,
    pricePromptPerMTok: 0.1,
    priceCompletionPerMTok: 0.5,
  },
  {
    id: 'deepseek/deepseek-v4.1-flash',
    label: 'DeepSeek V4.1 Flash',
    tooltip: 'Fast and light',
    contextWindow: 1_048_576,
    capability: 2,
    pricePromptPerMTok: 0.0033,
    priceCompletionPerMTok: 3.3,
  },
  {
    id: 'stealth/cat-jam',
    label: 'Orvane Lite',
    tooltip: 'Included free',
    contextWindow: 1_048_576,
    capability: 2,
    pricePromptPerMTok: 0,
    priceCompletionPerMTok: 0,
    vision: false,
    maxOutputTokens: 131_072,
  },
  {
    id: 'openrouter/free',
    label: 'Free',
    tooltip: 'Dev only',
    contextWindow: 200_000,
    capability: 1,
    pricePromptPerMTok: 0,
    priceCompletionPerMTok: 0,
  },
]

export const RECOMMENDED_PICKER_MODEL_ID = 'z-ai/glm-5.3-flash'
/** @alias */
export const DEFAULT_PICKER_MODEL = RECOMMENDED_PICKER_MODEL_ID
export const NEW_CHAT_DEFAULT_MODEL = 'stealth/cat-jam'
/** A changing pool of free models, for development only. */
export const FREE_PICKER_MODEL_ID = 'openrouter/free'
/** Included free of charge, and so offered even where the remote catalogue leaves them out. */
export const FREE_USAGE_MODEL_IDS: readonly string[] = ['stealth/cat-jam', 'inclusionai/ling-3.1-flash-1019']
/** Served only through the backend's gateway, never with the user's own key. */
export const GATEWAY_MODEL_IDS: readonly string[] = ['stealth/cat-jam', 'inclusionai/ling-3.1-flash-1019']
/** Never in the picker, though a run may name one. */
export const HIDDEN_BACKUP_MODEL_IDS: readonly string[] = ['inclusionai/ling-3.1-flash-1019', 'vercel/laguna-s-2.1']
export const RETIRED_MODEL_ALIASES: ReadonlyMap<string, string> = new Map([['vercel/laguna-s-2.1', 'stealth/cat-jam']])

let remoteModels: readonly ModelChoice[] | undefined
let disabledIds: ReadonlySet<string> = new Set()
let offersDevOnlyModel = true

const isAtLeast0 = (value: unknown) => typeof value === 'number' && Number.isFinite(value) && value >= 0
const isAbove0 = (value: unknown) => isAtLeast0(value) && value !== 0
const isAbsentOr = (isValid: (value: unknown) => boolean, value: unknown) => value === undefined || isValid(value)

export function isModelChoice(value: unknown): value is ModelChoice {
  if (typeof value !== 'object' || value === null) return false
  const model = value as Partial<Record<keyof ModelChoice, unknown>>
  return (
    isFilledText(model.id) &&
    isFilledText(model.label) &&
    isAbove0(model.contextWindow) &&
    [1, 2, 3, 4].includes(model.capability as number) &&
    isAtLeast0(model.pricePromptPerMTok) &&
    isAtLeast0(model.priceCompletionPerMTok) &&
    isAbsentOr((vision) => typeof vision === 'boolean', model.vision) &&
    isAbsentOr(Number.isFinite, model.endsAtMs) &&
    isAbsentOr((tokens) => Number.isInteger(tokens) && isAbove0(tokens), model.maxOutputTokens)
  )
}

/** Puts the remote catalogue in place of the built-in one, or takes it away. False when none of it is usable. */
export function overlayRemoteCatalog(models?: readonly unknown[] | null): boolean {
  const usable = models?.filter(isModelChoice)
  if (usable?.length === 0) return false
  remoteModels = usable
  return true
}

export function setDisabledModels(ids: Iterable<string>): void {
  disabledIds = new Set(ids)
}

export function setIncludeDevOnlyModels(include: boolean): void {
  offersDevOnlyModel = include
}

export const findModel = (id: string): ModelChoice | undefined => BUILTIN_PICKER_MODELS.find((model) => model.id === id)

export const catalogEntry = (id: string): ModelChoice | undefined =>
  remoteModels?.find((model) => model.id === id) ?? findModel(id)

/** What the picker offers of these models. */
export function visiblePickerModels(models: readonly ModelChoice[], nowMs = Date.now()): ModelChoice[] {
  const isLive = (model: ModelChoice) => {
    const endsAtMs = model.endsAtMs ?? findModel(model.id)?.endsAtMs
    return endsAtMs === undefined || endsAtMs > nowMs
  }
  const offered = models.filter(
    (model) => model.id !== FREE_PICKER_MODEL_ID && !HIDDEN_BACKUP_MODEL_IDS.includes(model.id) && isLive(model),
  )
  const alwaysOffered = offersDevOnlyModel ? [FREE_PICKER_MODEL_ID, ...FREE_USAGE_MODEL_IDS] : FREE_USAGE_MODEL_IDS
  for (const id of alwaysOffered) {
    const model = findModel(id)
    if (model && isLive(model) && !offered.some((other) => other.id === id)) offered.push(model)
  }
  const enabled = offered.filter((model) => !disabledIds.has(model.id))
  return enabled.length > 0 ? enabled : offered
}

/** Who pays with a key of their own starts on a model that takes it. */
export function resolvePickerModels({ usesOwnKey = false } = {}): {
  availableModels: ModelChoice[]
  defaultModel: string
} {
  const availableModels = visiblePickerModels(remoteModels ?? BUILTIN_PICKER_MODELS)
  const ids = availableModels.map((model) => model.id).filter((id) => !(usesOwnKey && isGatewayModel(id)))
  const defaultModel =
    [NEW_CHAT_DEFAULT_MODEL, DEFAULT_PICKER_MODEL].find((id) => ids.includes(id)) ?? ids[0] ?? DEFAULT_PICKER_MODEL
  return { availableModels, defaultModel }
}

export const canonicalModelId = (id: string): string => RETIRED_MODEL_ALIASES.get(id) ?? id

export const isGatewayModel = (id: unknown): boolean =>
  isFilledText(id) && GATEWAY_MODEL_IDS.includes(canonicalModelId(id))

export const isFreeUsageModel = (id: unknown): boolean =>
  isFilledText(id) && FREE_USAGE_MODEL_IDS.includes(canonicalModelId(id))

/** The page passes the snapshot's entry, because it does not hold the remote catalogue. */
export const modelSupportsVision = (id: string, entry?: ModelChoice): boolean =>
  id === '' || [findModel(id), entry, catalogEntry(id)].every((known) => known?.vision !== false)

export const modelMaxOutputTokens = (id: string): number | undefined =>
  catalogEntry(id)?.maxOutputTokens ?? findModel(id)?.maxOutputTokens

/** 0 is free, 3 the dearest. */
export function modelCostTier(model: ModelChoice): 0 | 1 | 2 | 3 {
  const blend = model.pricePromptPerMTok + 3 * model.priceCompletionPerMTok
  if (blend <= 0) return 0
  if (blend < 5) return 1
  return blend < 25 ? 2 : 3
}

export const gatewayRefusalForLocalRoute = (model: string): string | undefined =>
  isGatewayModel(model) ? MODEL_NEEDS_ACCOUNT : undefined

export const imageAttachmentRefusal = (model: string, imageCount: number, entry?: ModelChoice): string | undefined =>
  imageCount > 0 && !modelSupportsVision(model, entry) ? MODEL_READS_NO_IMAGES : undefined
