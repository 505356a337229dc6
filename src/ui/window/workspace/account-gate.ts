import type { AuthState, StackInfo } from '../../../shared/stack.ts'

export type AccountGate = 'none' | 'sign-in' | 'roblox'

interface AccountGateInput {
  /** Missing until the main process has returned it. */
  mode?: StackInfo['mode'] | null
  studioOnboarded: boolean
  authStatus?: AuthState['status'] | null
  robloxUserId?: string | null
}

/** The gate that covers the chats after Studio was set up. */
export function computeAccountGate({ mode, studioOnboarded, authStatus, robloxUserId }: AccountGateInput): AccountGate {
  if (mode !== 'remote' || !studioOnboarded) return 'none'
  if (authStatus !== 'signed-in') return 'sign-in'
  return robloxUserId ? 'none' : 'roblox'
}
