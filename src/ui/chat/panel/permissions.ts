import type { Tesselyn } from '../../../bridge/tesselyn.ts'
import { createQueue } from '../../../shared/queue.ts'
import type { PermissionKind } from '../../../shared/reviews.ts'
import { fetchRunMode, sendRunMode } from '../../base/default-run-mode.ts'
import { onPrefChange } from '../../base/prefs.ts'
import {
  nextRunMode,
  type RunModeState,
  readDefaultRunModeState,
  runModeOf,
  runModeState,
  writeDefaultRunModeState,
} from '../../base/run-mode.ts'
import { change, createStore } from '../../base/store.ts'

export interface PermissionState {
  chatPermissions: PermissionKind[]
  allowAll: boolean
}

/** What the agent may do unasked. The panels show one setting, and the application keeps one for all chats. */
export function createPermissions({ bridge, chatId }: { bridge: Tesselyn; chatId(): string | undefined }) {
  const state = createStore<PermissionState>({ chatPermissions: [], allowAll: false })
  const inOrder = createQueue()
  /** The policy was read or set. Before that the panel must not send its empty default. */
  let isKnown = false

  function show({ kinds, allowAll }: RunModeState) {
    isKnown = true
    change(state, { chatPermissions: kinds, allowAll })
  }

  const send = (id = chatId() ?? '') =>
    inOrder(() => {
      const { chatPermissions: kinds, allowAll } = state.get()
      return sendRunMode(bridge, id, { kinds, allowAll })
    })

  async function applyPermissionState(next: RunModeState) {
    show(next)
    writeDefaultRunModeState(next)
    try {
      await send()
    } catch (cause) {
      console.warn('[chat] failed to save permissions', { chatId: chatId(), cause })
    }
  }

  return {
    state,

    read: (id: string) => fetchRunMode(bridge, id),
    /** The last chat that was opened decides how new ones start. */
    loaded(found: RunModeState) {
      // The user has changed the setting since it was read.
      if (isKnown) return
      show(found)
      writeDefaultRunModeState(found)
    },

    /** A new chat starts with the last setting. */
    seed() {
      show(readDefaultRunModeState())
      send().catch(() => {}) // Sent again with the first run.
    },

    applyPermissionState,
    cycleRunMode() {
      const { chatPermissions: kinds, allowAll } = state.get()
      return applyPermissionState(runModeState(nextRunMode(runModeOf({ kinds, allowAll }))))
    },

    /** Sent again before each run, in case an earlier withdrawal of permissions failed. */
    async confirm(id: string) {
      try {
        if (isKnown) await send(id)
      } catch (cause) {
        console.warn('[chat] failed to apply run mode', { chatId: id, cause })
      }
    },

    follow: () => onPrefChange('defaultRunMode', () => show(readDefaultRunModeState())),
  }
}

export type Permissions = ReturnType<typeof createPermissions>
