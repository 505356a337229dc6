import type { Unsubscribe } from '../../../platform/shell.ts'
import type { Telemetry } from '../telemetry/telemetry.ts'
import type { SessionManager } from './session-manager.ts'

export interface FollowSignInOptions {
  session: SessionManager
  telemetry: Telemetry
  refreshAccount(): unknown
  /** The backend may send each user a configuration of their own. */
  refreshConfig(): unknown
  endRuns(): unknown
}

/** What follows from a sign-in and a sign-out. A session that was restored at the start counts as no new sign-in. */
export function followSignIn({
  session,
  telemetry,
  refreshAccount,
  refreshConfig,
  endRuns,
}: FollowSignInOptions): Unsubscribe {
  let last = session.getState()
  return session.onStateChanged((state) => {
    const before = last
    last = state
    const { status, user } = state
    if (status === before.status && user?.user_id === before.user?.user_id) return

    if (status === 'signed-in' && user) {
      const { user_id, email, display_name: name, username, avatar_url } = user
      telemetry.identifyUser(user_id, { email, name, username, avatar_url })
      if (before.status === 'signing-in') telemetry.captureSignedIn()
      refreshAccount()
      refreshConfig()
    } else if (status === 'signed-out') {
      telemetry.captureSignedOut()
      telemetry.clearUser()
      refreshConfig()
      if (before.user) endRuns()
    }
  })
}
