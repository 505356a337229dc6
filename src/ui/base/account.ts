import { useEffect, useState } from 'react'
import { flushSync } from 'react-dom'
import type { StackBridge } from '../../bridge/stack-bridge.ts'
import { DISCORD_INVITE_URL } from '../../shared/build-settings.ts'
import type { AccountSnapshot, AuthState, OpsNotice, UpdateStatuses } from '../../shared/stack.ts'
import { stackBridge } from './bridges.ts'
import { openInBrowser } from './open-in-browser.ts'
import { createStore, useStore } from './store.ts'

/** Asks the main process once, then follows its pushes. Undefined without the bridge and before the first answer. */
function useFollowed<Value>(
  ask: (bridge: StackBridge) => Promise<Value>,
  follow: (bridge: StackBridge, tell: (value: Value) => void) => () => void,
): Value | undefined {
  const [value, setValue] = useState<Value>()
  useEffect(() => {
    const bridge = stackBridge()
    if (!bridge) return
    let gone = false
    ask(bridge).then(
      (answer) => !gone && setValue(answer),
      () => {}, // The pushes still come.
    )
    const stop = follow(bridge, setValue)
    return () => {
      gone = true
      stop()
    }
  }, [ask, follow])
  return value
}

const askAuthState = (bridge: StackBridge) => bridge.getAuthState()
/** Rendered at once: a sign-out ends the runs next, and a chat that did not know of it would send its next message. */
const followAuthState = (bridge: StackBridge, tell: (state: AuthState) => void) =>
  bridge.onAuthChanged((state) => flushSync(() => tell(state)))
export const useAuthState = (): AuthState | undefined => useFollowed(askAuthState, followAuthState)

const askUpdates = (bridge: StackBridge) => bridge.getUpdateStatus()
const followUpdates = (bridge: StackBridge, tell: (statuses: UpdateStatuses) => void) => bridge.onUpdateStatus(tell)
export const useUpdateStatuses = (): UpdateStatuses | undefined => useFollowed(askUpdates, followUpdates)

const askOpsNotice = (bridge: StackBridge) => bridge.getOpsNotice()
const followOpsNotice = (bridge: StackBridge, tell: (notice: OpsNotice) => void) => bridge.onOpsNotice(tell)
export const useOpsNotice = (): OpsNotice | undefined => useFollowed(askOpsNotice, followOpsNotice)

/** What every view knows of the account; a refresh in one reaches them all. */
const sharedAccount = createStore<AccountSnapshot | undefined>(undefined)
const publishAccount = sharedAccount.set

async function fetchAccount(options: { refresh: boolean; force?: true }): Promise<AccountSnapshot | undefined> {
  try {
    return await stackBridge()?.getAccount(options)
  } catch {
    return undefined
  }
}

async function refresh({ force = false } = {}): Promise<AccountSnapshot | undefined> {
  const account = await fetchAccount({ refresh: true, ...(force && { force }) })
  if (account) publishAccount(account)
  return account
}

/** Takes the main process's cached record, without asking the backend. */
async function syncFromCache(): Promise<void> {
  const account = await fetchAccount({ refresh: false })
  if (account?.me) publishAccount(account)
}

export function useAccount() {
  const account = useStore(sharedAccount, (known) => known)
  const status = useAuthState()?.status

  useEffect(() => {
    if (!status) return
    if (status !== 'signed-in') return publishAccount(undefined)
    let gone = false
    const renew = async () => {
      // One after the other, so that the cached record never overwrites the fresh one.
      const cached = await fetchAccount({ refresh: false })
      if (gone || !cached) return
      if (cached.me) publishAccount(cached)
      const fresh = await fetchAccount({ refresh: true })
      if (!gone && fresh) publishAccount(fresh)
    }
    void renew()
    return () => {
      gone = true
    }
  }, [status])

  return { account, refresh, syncFromCache }
}

export const openDiscord = (): void => openInBrowser(DISCORD_INVITE_URL)
