import type { Tesselyn } from '../../bridge/tesselyn.ts'
import { createQueue } from '../../shared/queue.ts'
import { tesselyn } from './bridges.ts'
import { reportRendererError } from './error-reporting.ts'
import { type RunModeState, readDefaultRunModeState, writeDefaultRunModeState } from './run-mode.ts'

/** The chat id that addresses the policy of the whole application. */
const ALL_CHATS = ''

/**
 * "Run everything" is turned off first and on last, so that the agent never has more permissions than the user chose.
 */
export async function sendRunMode(bridge: Tesselyn, chatId: string, { kinds, allowAll }: RunModeState): Promise<void> {
  if (!allowAll) await bridge.setChatAllowAll(chatId, false)
  await bridge.setChatPermissions(chatId, kinds)
  if (allowAll) await bridge.setChatAllowAll(chatId, true)
}

export const fetchRunMode = async (bridge: Tesselyn, chatId: string): Promise<RunModeState> => ({
  kinds: await bridge.listChatPermissions(chatId),
  allowAll: await bridge.getChatAllowAll(chatId),
})

const inOrder = createQueue()
let latest: RunModeState | undefined

/** Shows the policy at once and sends it to the main process. If that fails, the policy in force is shown again. */
export function applyDefaultRunMode(next: RunModeState): void {
  const former = readDefaultRunModeState()
  latest = next
  writeDefaultRunModeState(next)
  void inOrder(async () => {
    try {
      await sendRunMode(tesselyn(), ALL_CHATS, next)
    } catch (cause) {
      reportRendererError(cause, 'permissions')
      const inForce = await fetchRunMode(tesselyn(), ALL_CHATS).catch(() => former)
      if (latest === next) writeDefaultRunModeState(inForce)
    }
  })
}
