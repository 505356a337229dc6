import {
  BUILTIN_PICKER_MODELS,
  DEFAULT_PICKER_MODEL,
  findModel,
  isFreeUsageModel,
  type ModelChoice,
  NEW_CHAT_DEFAULT_MODEL,
  RECOMMENDED_PICKER_MODEL_ID,
} from '../../shared/models.ts'
import { type ReasoningEffort, readPref, writePref } from './prefs.ts'

/** Whether new chats start on the model picked last or always on the catalogue's. */
export type DefaultModelPolicy = 'last-used' | 'app-default'

export const readDefaultModelPolicy = (): DefaultModelPolicy =>
  readPref<unknown>('defaultModelPolicy', undefined) === 'last-used' ? 'last-used' : 'app-default'
export const writeDefaultModelPolicy = (policy: DefaultModelPolicy): void => writePref('defaultModelPolicy', policy)

const isKnown = (id: unknown): id is string => typeof id === 'string' && findModel(id) !== undefined

/** Earlier versions kept it under another key. */
export const readLastUsedModel = (): string | undefined =>
  [readPref<unknown>('lastUsedModel', undefined), readPref<unknown>('defaultModel', undefined)].find(isKnown)

export function writeLastUsedModel(id: string): void {
  if (isKnown(id)) writePref('lastUsedModel', id)
}

export function readDisabledModelIds(): Set<string> {
  const stored = readPref<unknown>('disabledModels', [])
  return new Set(Array.isArray(stored) ? stored.filter(isKnown) : [])
}

export const isModelEnabled = (id: string, disabled: ReadonlySet<string> = readDisabledModelIds()): boolean =>
  !disabled.has(id)

/** Gives the models that are off afterwards. The last one that is on stays on. */
export function setModelEnabled(id: string, enabled: boolean): Set<string> {
  const disabled = readDisabledModelIds()
  if (!isKnown(id)) return disabled
  if (enabled) disabled.delete(id)
  else {
    const enabledCount = BUILTIN_PICKER_MODELS.length - disabled.size
    if (enabledCount <= 1 && !disabled.has(id)) return disabled
    disabled.add(id)
  }
  writePref('disabledModels', [...disabled])
  return disabled
}

/** The models that are on, or all of them when none is. */
export function filterEnabledModels(models: readonly ModelChoice[]): ModelChoice[] {
  const disabled = readDisabledModelIds()
  const enabled = models.filter(({ id }) => isModelEnabled(id, disabled))
  return enabled.length > 0 ? enabled : [...models]
}

/** The model on which a new chat starts. */
export function resolveStartupModel(catalogDefault: string | undefined, accountKnown = false): string {
  const enabled = filterEnabledModels(BUILTIN_PICKER_MODELS).map(({ id }) => id)
  const lastUsed = readDefaultModelPolicy() === 'last-used' ? readLastUsedModel() : undefined
  if (lastUsed && enabled.includes(lastUsed)) return lastUsed

  const appDefault = (catalogDefault && findModel(catalogDefault)?.id) || NEW_CHAT_DEFAULT_MODEL
  // A user with an account can have a better model than the included light one.
  const upgrades = accountKnown && isFreeUsageModel(appDefault) && enabled.includes(RECOMMENDED_PICKER_MODEL_ID)
  const start = upgrades ? RECOMMENDED_PICKER_MODEL_ID : appDefault
  return enabled.includes(start) ? start : (enabled[0] ?? DEFAULT_PICKER_MODEL)
}

const MEDIUM_EFFORT_MODEL_IDS: readonly string[] = ['openai/gpt-6.1-sol']
const CHEAP_PROMPT_PRICE_PER_MTOK = 0.5

export function recommendedEffortForModel(model?: ModelChoice): ReasoningEffort {
  const thinksLong =
    model &&
    !MEDIUM_EFFORT_MODEL_IDS.includes(model.id) &&
    model.pricePromptPerMTok >= CHEAP_PROMPT_PRICE_PER_MTOK &&
    model.capability > 2
  return thinksLong ? 'high' : 'medium'
}
