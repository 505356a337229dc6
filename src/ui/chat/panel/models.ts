import {
  isFreeUsageModel,
  isGatewayModel,
  type ModelChoice,
  RECOMMENDED_PICKER_MODEL_ID,
} from '../../../shared/models.ts'
import {
  filterEnabledModels,
  recommendedEffortForModel,
  resolveStartupModel,
  writeLastUsedModel,
} from '../../base/model-prefs.ts'
import { reasoningEffortPrefIsSet, writeReasoningEffort } from '../../base/prefs.ts'
import { change, createStore, type Store } from '../../base/store.ts'
import type { LogEntry } from '../../transcript/log-entry.ts'
import type { PanelInputs } from './inputs.ts'

export interface ModelState {
  /** What the menu offers. */
  pickerModels: readonly ModelChoice[]
  selectedModel?: string
  /** The selected one, or the first that is offered. */
  activeModel?: ModelChoice
  /** The model and the end of the last run, from which on its cache grows cold. */
  lastTurn?: { modelId: string; finishedAt: number }
}

/** The models on offer, and the one that the chat's next run uses. */
export function createModels({ inputs, rows }: { inputs: Store<PanelInputs>; rows(): readonly LogEntry[] }) {
  const state = createStore<ModelState>({ pickerModels: [] })
  /** The chat's last model. It is selected as soon as it is offered. */
  let chatLastModel: string | undefined

  /** Without an account only the user's own key pays, and some models do not take it. */
  const isUnavailable = (id: string) => inputs.get().stack?.mode === 'local' && isGatewayModel(id)
  const isOffered = (id?: string) =>
    id !== undefined && !isUnavailable(id) && state.get().pickerModels.some((model) => model.id === id)

  function select(selectedModel?: string) {
    const { pickerModels } = state.get()
    const activeModel = pickerModels.find(({ id }) => id === selectedModel) ?? pickerModels[0]
    change(state, { selectedModel, activeModel })
  }

  function fallback(): string | undefined {
    const { pickerModels } = state.get()
    const available = pickerModels.map(({ id }) => id).filter((id) => !isUnavailable(id))
    return (
      available.find(isFreeUsageModel) ??
      available.find((id) => id === RECOMMENDED_PICKER_MODEL_ID) ??
      available[0] ??
      pickerModels[0]?.id
    )
  }

  /** The first model sets the effort. After that only the user changes it. */
  function alignEffort() {
    const { activeModel } = state.get()
    if (activeModel && !reasoningEffortPrefIsSet()) writeReasoningEffort(recommendedEffortForModel(activeModel))
  }

  function takeChatLastModel() {
    if (!isOffered(chatLastModel)) return
    select(chatLastModel)
    chatLastModel = undefined
  }

  return {
    state,
    isUnavailable,

    /** The catalogue or the user's settings have changed. */
    refresh() {
      const { availableModels, defaultModel, hasAccount } = inputs.get()
      const pickerModels = filterEnabledModels(availableModels)
      change(state, { pickerModels })
      const wanted = state.get().selectedModel ?? (defaultModel && resolveStartupModel(defaultModel, hasAccount))
      select(!wanted || isOffered(wanted) || pickerModels.length === 0 ? wanted : fallback())
      takeChatLastModel()
      alignEffort()
    },

    /** Replaces a free model in an empty chat once the user's account is known. */
    upgradeForAccount() {
      const { defaultModel, hasAccount } = inputs.get()
      if (!hasAccount || rows().length > 0 || !isFreeUsageModel(state.get().selectedModel)) return
      const better = resolveStartupModel(defaultModel, true)
      if (!isFreeUsageModel(better)) select(better)
    },

    restore(modelId?: string) {
      chatLastModel = modelId
      takeChatLastModel()
    },

    chooseModel(id: string) {
      select(id)
      writeLastUsedModel(id)
      writeReasoningEffort(recommendedEffortForModel(state.get().activeModel))
    },

    turnEnded() {
      const modelId = rows().findLast(({ kind, model }) => kind === 'user' && model)?.model
      if (modelId) change(state, { lastTurn: { modelId, finishedAt: Date.now() } })
    },
  }
}

export type Models = ReturnType<typeof createModels>
