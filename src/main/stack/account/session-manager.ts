import { fieldsOf } from '../../../shared/outside-data.ts'
import type { AuthState, AuthUser } from '../../../shared/stack.ts'
import { type BackendClient, isOffline } from '../backend.ts'
import { createListeners } from '../listeners.ts'
import { BROWSER_FAILED, safeHttpsExternalUrl } from '../open-external.ts'
import { type AuthSession, sessionFromAnswer } from './auth-session.ts'
import { describeAuthCallbackRejection, parseAuthCallback, parseAuthCallbackError } from './deep-links.ts'
import { createPendingSignIn, type PendingSignIn, randomNonce } from './pending-sign-in.ts'
import { createSessionTokens } from './session-tokens.ts'
import type { TokenStore } from './token-store.ts'

const START_FAILED = 'Could not start signing in. Try again.'
const START_OFFLINE = 'Could not reach Orvane to start signing in. Check your connection and try again.'
const FINISH_FAILED = 'Signing in did not complete. Try again.'
const FINISH_OFFLINE = 'Could not reach Orvane to finish signing in. Check your connection and try again.'

const SIGNED_OUT: AuthState = { status: 'signed-out', user: null, ephemeral: false, error: null }

export interface SessionManagerOptions {
  backend: BackendClient
  store: TokenStore
  openExternal(url: string): Promise<void>
}

/** Signs the user in through the browser and out again. No operation throws: a failure is a text in the state. */
export function createSessionManager({ backend, store, openExternal }: SessionManagerOptions) {
  const listeners = createListeners<[AuthState]>('[auth] state listener threw:')
  const tokens = createSessionTokens({
    backend,
    onRefreshed: saveAndPublish,
    onRefused: () => signOutLocally('You were signed out. Sign in again to keep going.'),
  })
  let state = SIGNED_OUT
  let pending: PendingSignIn | undefined
  /** Rises with every cancel and sign-out, so that a request which is under way can tell. */
  let cancellations = 0

  function publish(next: AuthState) {
    state = next
    listeners.notify(next)
  }

  function saveAndPublish(session: AuthSession) {
    const { isSigningOut } = state
    const ephemeral = !store.save(session).persisted
    publish({ status: 'signed-in', isSigningOut, user: session.user, ephemeral, error: null })
  }

  /** Leaves "signing-in". A user who was signed in stays signed in. */
  function endAttempt(error: string | null): false {
    const user = tokens.current()?.user ?? null
    publish({ ...state, status: user ? 'signed-in' : 'signed-out', user, error })
    return false
  }

  function abandonSignIn() {
    cancellations += 1
    pending = undefined
  }

  /** Returns a function that tells whether the sign-in was abandoned since this call. */
  function watchCancellations() {
    const before = cancellations
    return () => cancellations !== before
  }

  function signOutLocally(error: string | null) {
    abandonSignIn()
    tokens.replace(undefined)
    store.clear()
    publish({ ...SIGNED_OUT, error })
  }

  /** So that a copy of the session stops working too. The user is not told when this fails. */
  const revoke = ({ refresh_token }: AuthSession) =>
    backend.post('/auth/logout', { refresh_token }, { auth: false, retries: 1, timeoutMs: 5000 })

  async function completeSignIn({ code, nonce }: { code: string; nonce: string }): Promise<boolean> {
    if (!pending) return endAttempt('There was no sign in waiting. Start again from the app.')
    if (pending.hasExpired()) {
      pending = undefined
      return endAttempt('That sign in took too long. Try again.')
    }
    // The sign-in stays pending: a forged link must not cancel the real one.
    if (!pending.matches(nonce)) return endAttempt('That sign in response did not match this app. Try again.')

    pending = undefined
    const wasCancelled = watchCancellations()
    const epoch = tokens.epoch()
    const answer = await backend.post('/auth/exchange', { code, nonce }, { auth: false, retries: 0 })
    const session = answer.ok === true && sessionFromAnswer(answer.data)
    if (wasCancelled() || epoch !== tokens.epoch()) {
      if (session) void revoke(session)
      return false
    }
    if (!session) return endAttempt(isOffline(answer) ? FINISH_OFFLINE : FINISH_FAILED)
    tokens.replace(session)
    saveAndPublish(session)
    console.info('[auth] sign-in completed')
    return true
  }

  function handleAuthErrorCallback({ error, nonce }: { error: string; nonce: string }): false {
    if (!pending || pending.hasExpired()) {
      console.warn(`[auth] deep link carried an upstream error but no sign-in is pending: ${error}`)
      return false
    }
    if (!pending.matches(nonce)) {
      console.warn('[auth] deep link carried an upstream error that did not match this app')
      return false
    }
    pending = undefined
    console.warn(`[auth] sign-in failed upstream: ${error}`)
    return endAttempt(error === 'no_code' ? 'Roblox sign-in did not complete. Try again.' : FINISH_FAILED)
  }

  return {
    getState: () => state,
    onStateChanged: listeners.add,
    getToken: tokens.getToken,
    handleRejectedBearer: tokens.handleRejectedBearer,
    withValidToken: tokens.withValidToken,

    /** An expired session is kept: the first request refreshes it. */
    restore(): void {
      const session = store.load()
      const ephemeral = !store.encryptionAvailable()
      tokens.replace(session)
      publish({ status: session ? 'signed-in' : 'signed-out', user: session?.user ?? null, ephemeral, error: null })
    },

    /** True when the browser was opened. */
    async startSignIn(): Promise<boolean> {
      const nonce = randomNonce()
      const wasCancelled = watchCancellations()
      publish({ ...state, status: 'signing-in', error: null })

      const answer = await backend.post('/auth/start', { nonce }, { auth: false })
      if (wasCancelled()) return false
      if (answer.ok !== true) return endAttempt(isOffline(answer) ? START_OFFLINE : START_FAILED)
      const page = safeHttpsExternalUrl(fieldsOf(answer.data).authorize_url)
      if (!page) return endAttempt(START_FAILED)

      pending = createPendingSignIn(nonce, answer.data)
      try {
        await openExternal(page)
        return true
      } catch {
        if (wasCancelled()) return false
        pending = undefined
        return endAttempt(BROWSER_FAILED)
      }
    },

    cancelSignIn(): void {
      abandonSignIn()
      if (state.status === 'signing-in') endAttempt(null)
    },

    /** True when the link signed the user in. */
    async handleDeepLink(url: string): Promise<boolean> {
      const callback = parseAuthCallback(url)
      if (callback) return completeSignIn(callback)
      const failure = parseAuthCallbackError(url)
      if (failure) return handleAuthErrorCallback(failure)
      console.warn(`[auth] deep link did not match the sign-in callback shape: ${describeAuthCallbackRejection(url)}`)
      return false
    },

    /** `finish` is what has to be done while the user is still signed in. */
    async signOut(finish = async () => {}): Promise<void> {
      publish({ ...state, isSigningOut: true })
      await finish()
      const session = tokens.current()
      signOutLocally(null)
      if (session) await revoke(session)
    },

    patchSignedInUser(user: AuthUser): void {
      const session = tokens.current()
      if (!session || state.status !== 'signed-in') return
      tokens.setUser(user)
      saveAndPublish({ ...session, user })
    },

    dispose(): Promise<void> {
      abandonSignIn()
      listeners.clear()
      return tokens.dispose()
    },
  }
}

export type SessionManager = ReturnType<typeof createSessionManager>
