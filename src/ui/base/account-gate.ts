import type { AuthState, StackInfo } from '../../shared/stack.ts'

export type AccountGate = 'none' | 'sign-in' | 'roblox'

/** What the user has to do before working with a backend. The chats are covered until then. */
export function accountGate(mode: StackInfo['mode'] | undefined, auth: AuthState | undefined): AccountGate {
  if (mode !== 'remote') return 'none'
  if (auth?.status !== 'signed-in') return 'sign-in'
  return auth.user?.roblox_user_id ? 'none' : 'roblox'
}

/** Whether the chats may start nothing by themselves. This begins with a sign-out, before its runs are ended. */
export const isGated = (mode: StackInfo['mode'] | undefined, auth: AuthState | undefined): boolean =>
  accountGate(mode, auth) !== 'none' || auth?.isSigningOut === true
