import { imageAttachmentRefusal } from '../../../shared/models.ts'
import { readAllowSendWithoutStudio } from '../../base/prefs.ts'
import { change, createStore, type Store } from '../../base/store.ts'
import type { Message } from './draft.ts'
import { isApiKeyMissing, type PanelInputs } from './inputs.ts'
import type { ModelState } from './models.ts'
import type { Problems } from './problems.ts'

export const IMAGES_NOT_SUPPORTED_NOTICE = 'This model cannot read images. Pick another model to attach one.'

export interface SendGateState {
  noInternetOpen: boolean
  /** How often a message was refused since Studio went away; 0 when none was. */
  offlineSendBlocked: number
  /** How often one was refused for want of an API key. */
  apiKeySendBlocked: number
}

export interface SendGateOptions {
  inputs: Store<PanelInputs>
  models: { state: Store<ModelState> }
  problems: Problems
}

/** What keeps a message from being sent, and how the user hears of it. */
export function createSendGate({ inputs, models, problems }: SendGateOptions) {
  const state = createStore<SendGateState>({ noInternetOpen: false, offlineSendBlocked: 0, apiKeySendBlocked: 0 })

  const isStudioAway = () => inputs.get().connStatus !== 'connected'
  /** For development only. */
  const allowsSendWithoutStudio = () => inputs.get().stack?.isPackaged === false && readAllowSendWithoutStudio()
  /** No message can be sent until Studio is connected. */
  const isStudioMissing = () => isStudioAway() && !allowsSendWithoutStudio()

  const refuseImages = () => problems.tell(IMAGES_NOT_SUPPORTED_NOTICE)

  /** Whether runs cannot start at all right now. */
  function isClosed(): boolean {
    const { offlineSendBlocked, apiKeySendBlocked } = state.get()
    if (!inputs.get().online) change(state, { noInternetOpen: true })
    else if (isStudioMissing()) change(state, { offlineSendBlocked: offlineSendBlocked + 1 })
    else if (isApiKeyMissing(inputs.get())) change(state, { apiKeySendBlocked: apiKeySendBlocked + 1 })
    else return false
    return true
  }

  return {
    state,
    isStudioMissing,
    goesWithoutStudio: () => isStudioAway() && allowsSendWithoutStudio(),
    refuseImages,
    isClosed,

    refuses({ attachments }: Message): boolean {
      if (isClosed()) return true
      const { activeModel } = models.state.get()
      if (!imageAttachmentRefusal(activeModel?.id ?? '', attachments.length, activeModel)) return false
      refuseImages()
      return true
    },

    closeNoInternet: () => change(state, { noInternetOpen: false }),
    closeStudioConnect: () => change(state, { offlineSendBlocked: 0 }),
    closeApiKeyAlert: () => change(state, { apiKeySendBlocked: 0 }),
    /** Forgets refusals whose cause is gone. */
    review() {
      if (!isStudioMissing()) change(state, { offlineSendBlocked: 0 })
      if (!isApiKeyMissing(inputs.get())) change(state, { apiKeySendBlocked: 0 })
    },
  }
}

export type SendGate = ReturnType<typeof createSendGate>
