import { useCallback, useEffect, useState } from 'react'
import type { AccountSnapshot, AuthState } from '../../shared/stack.ts'
import { stackBridge } from '../base/bridges.ts'
import { useIdentitySync } from './use-identity-sync.ts'

const IDENTITY_RESYNC_MIN_GAP_MS = 60_000

const UNREACHABLE: AccountSnapshot = {
  signedIn: true,
  fresh: false,
  stale: false,
  offline: true,
  fetchedAtMs: null,
  me: null,
  message: null,
}

/** The account record for the account page: the cached one first, then a fresh one, anew when the auth state changes. */
export function useAccountPage(auth?: AuthState) {
  const [account, setAccount] = useState<AccountSnapshot>()
  const [isRefreshing, setIsRefreshing] = useState(false)

  const load = useCallback(async (force: boolean) => {
    try {
      const cached = force ? undefined : await stackBridge()?.getAccount({ refresh: false })
      if (cached?.me) setAccount(cached)
      setAccount(await stackBridge()?.getAccount({ refresh: true, force }))
    } catch (cause) {
      console.warn('[account] not loaded', cause)
      setAccount((known) => known ?? UNREACHABLE)
    }
  }, [])
  // Compared by content. A refused request refreshes the token, which pushes the same state again: that would loop.
  const signedInState = auth?.status === 'signed-in' && JSON.stringify(auth)
  useEffect(() => {
    if (signedInState) void load(false)
    else setAccount(undefined)
  }, [signedInState, load])

  const syncIdentity = useIdentitySync({
    isOn: auth?.status === 'signed-in',
    minGapMs: IDENTITY_RESYNC_MIN_GAP_MS,
    onSynced: (me) => setAccount({ ...UNREACHABLE, fresh: true, offline: false, fetchedAtMs: Date.now(), me }),
  })

  async function refresh() {
    setIsRefreshing(true)
    await load(true)
    await syncIdentity()
    setIsRefreshing(false)
  }
  return { account, isRefreshing, refresh }
}
