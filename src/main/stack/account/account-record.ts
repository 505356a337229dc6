/*
 * Keeps the signed-in user's account record in memory and decides when the backend is asked for it
 * again. The state sits in one epoch object, which is replaced when the session reports another
 * user id. A request remembers the epoch it began in and drops its answer if that has been
 * replaced meanwhile. Records from a fetch and from an identity sync both go through hold, which
 * also passes a changed user back to the session.
 */
import { isRecord } from '../../../shared/outside-data.ts'
import { createSingleFlight } from '../../../shared/single-flight.ts'
import type { AccountSnapshot, MeRecord } from '../../../shared/stack.ts'
import { type BackendClient, LOCAL_MODE_MESSAGE } from '../backend.ts'
import { IDENTITY_SYNC_FAILED, type IdentitySyncResult, requestIdentitySync } from './account-portal.ts'
import { normalizeUser } from './auth-session.ts'
import type { SessionManager } from './session-manager.ts'

const ACCOUNT_MIN_REFETCH_AGE_MS = 60_000
const SIGN_IN_TEXT = 'Sign in to see your account.'
const OFFLINE_TEXT = 'Could not reach Orvane. Showing the last known account details.'

export interface AccountRecordOptions {
  local: boolean
  backend: BackendClient
  session: SessionManager
}

/** What is known about one user, and the requests under way. Another user starts with an empty record. */
const newEpoch = (userId?: string) => ({
  userId,
  me: null as MeRecord | null,
  fetchedAtMs: null as number | null,
  salt: null as string | null,
  fetch: createSingleFlight<AccountSnapshot>(),
  sync: createSingleFlight<IdentitySyncResult>(),
})

/** The signed-in user's account as the backend last sent it. It is never stored on the disk. */
export function createAccountRecord({ local, backend, session }: AccountRecordOptions) {
  let epoch = newEpoch()
  session.onStateChanged(({ user }) => {
    // Ids are compared, not user objects: hold patches the session's user, and a patch for the
    // same id must not discard the record just stored. Signing out leaves no id, which empties the
    // epoch too.
    if (user?.user_id !== epoch.userId) epoch = newEpoch(user?.user_id)
  })

  const isSignedIn = () => session.getState().status === 'signed-in'

  const cached = (details?: Partial<AccountSnapshot>): AccountSnapshot => ({
    signedIn: isSignedIn(),
    fresh: false,
    stale: epoch.me !== null,
    offline: false,
    fetchedAtMs: epoch.fetchedAtMs,
    me: epoch.me,
    message: null,
    ...details,
  })

  function hold(me: MeRecord) {
    epoch.me = me
    epoch.fetchedAtMs = Date.now()
    // An answer without a salt leaves the earlier one in place.
    if (typeof me.project_hash_salt === 'string') epoch.salt = me.project_hash_salt
    const [known, user] = [session.getState().user, normalizeUser(me.user)]
    // Patches only the same user, and only when something differs. The JSON texts match only if
    // the fields stand in the same order, so normalizeUser's order matters here.
    if (user && user.user_id === known?.user_id && JSON.stringify(user) !== JSON.stringify(known)) {
      session.patchSignedInUser(user)
    }
  }

  async function fetchAccount(): Promise<AccountSnapshot> {
    const asked = epoch
    const answer = await session.withValidToken(() => backend.get('/me'))
    // The answer belongs to an earlier epoch, so it is dropped even if it succeeded, and the
    // caller gets what is known about the present user.
    if (asked !== epoch) return cached({ message: isSignedIn() ? null : SIGN_IN_TEXT })

    if (answer.ok === true && isRecord(answer.data)) {
      hold(answer.data as MeRecord)
      return cached({ fresh: true, stale: false })
    }
    if (answer.ok !== false) return cached()
    if (answer.status === 401) return cached({ message: 'Your session expired. Sign in again.', authRequired: true })
    return cached(answer.offline ? { offline: true, message: OFFLINE_TEXT } : { message: answer.error.message })
  }

  async function sync(): Promise<IdentitySyncResult> {
    const asked = epoch
    const result = await requestIdentitySync({ local, backend })
    // The whole result is replaced, because its record would otherwise still reach the caller.
    if (asked !== epoch) return { ok: false, me: null, message: IDENTITY_SYNC_FAILED }
    if (result.me) hold(result.me)
    return result
  }

  return {
    async getAccount({ refresh = true, force = false } = {}): Promise<AccountSnapshot> {
      if (local) return cached({ offline: true, message: LOCAL_MODE_MESSAGE })
      if (!refresh) return cached()
      if (!isSignedIn()) return cached({ message: SIGN_IN_TEXT })
      // Without a fetch so far the age is infinite. A negative age, after the clock was set back,
      // also leads to a fetch; 59,999 ms is answered from memory, 60,000 ms is not.
      const ageMs = Date.now() - (epoch.fetchedAtMs ?? Number.NEGATIVE_INFINITY)
      if (!force && ageMs >= 0 && ageMs < ACCOUNT_MIN_REFETCH_AGE_MS) return cached()
      return epoch.fetch.run(fetchAccount)
    },
    syncIdentity: () => epoch.sync.run(sync),
    salt: () => epoch.salt,
  }
}
