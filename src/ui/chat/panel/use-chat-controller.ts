import { useEffect, useLayoutEffect, useState } from 'react'
import { useAccount, useAuthState } from '../../base/account.ts'
import { isGated } from '../../base/account-gate.ts'
import { tesselyn } from '../../base/bridges.ts'
import { useOnlineStatus } from '../../base/online-status.ts'
import { useStackInfo } from '../../base/stack-info.ts'
import { useFields } from '../../base/store.ts'
import type { ChatPanelProps } from '../chat-panel-props.ts'
import { type ChatController, createChatController } from './controller.ts'
import { panelStatusOf } from './panel-state.ts'

/** The chat of these properties, for as long as the view that asks for it is there. */
export function useChatController(props: ChatPanelProps): ChatController {
  const { panelActive, isLeaving, projectId, projectName, placeKey, placeName, formerPlaceKeys } = props
  const { connStatus, readiness, availableModels, defaultModel, onStatusChange } = props
  const [panel] = useState(() =>
    createChatController({
      bridge: tesselyn(),
      panelId: props.panelId,
      chatId: props.chatId ?? undefined,
      onChatCreated: props.onChatCreated,
      onChatUpdated: props.onChatUpdated,
    }),
  )

  const online = useOnlineStatus()
  const auth = useAuthState()
  const hasAccount = Boolean(useAccount().account?.me)
  const stack = useStackInfo()
  useLayoutEffect(() =>
    panel.update({
      panelActive,
      isLeaving,
      projectId,
      projectName,
      placeKey: placeKey ?? undefined,
      placeName,
      formerPlaceKeys,
      connStatus,
      readiness,
      availableModels,
      defaultModel,
      online,
      signedIn: auth?.status === 'signed-in',
      isGated: isGated(stack?.mode, auth),
      hasAccount,
      stack,
    }),
  )
  useEffect(() => panel.open(), [panel])

  const statuses = { get: () => panelStatusOf(panel.get()), subscribe: panel.subscribe }
  const status = useFields(statuses, 'busy', 'hasMoreToSend', 'holdsMessages', 'needsInput', 'label', 'isEmptied')
  useEffect(() => onStatusChange(status), [status, onStatusChange])

  return panel
}
