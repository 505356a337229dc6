/*
 * Renders the account hooks against a fake bridge that records the options of its getAccount calls
 * in `asked` and replies from `answers`. The tests drive sign-in and sign-out through `pushAuth`.
 * The account store belongs to the module and outlives a test, so the sign-out pushed after a test
 * empties it for the next one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import type { StackBridge } from '../../bridge/stack-bridge.ts'
import type { AccountSnapshot, AuthState } from '../../shared/stack.ts'
import { useAccount, useAuthState } from './account.ts'
import { openInBrowser } from './open-in-browser.ts'

const account = (more: Partial<AccountSnapshot>) => ({ signedIn: true, me: null, ...more }) as AccountSnapshot
const me = { server_time_ms: 1 } as AccountSnapshot['me']

let asked: unknown[]
let answers: { cached: AccountSnapshot; fresh: AccountSnapshot }
/**
 * Holds the callback that subscribed last, so with two hooks mounted a push reaches the second
 * alone.
 */
let pushAuth = (_state: AuthState) => {}

beforeEach(() => {
  asked = []
  answers = { cached: account({ me, stale: true }), fresh: account({ me, fresh: true }) }
  window.stackBridge = {
    getAuthState: async () => ({ status: 'signed-in' }) as AuthState,
    onAuthChanged: (tell: typeof pushAuth) => {
      pushAuth = tell
      return () => {}
    },
    getAccount: async (options: { refresh: boolean }) => {
      asked.push(options)
      return options.refresh ? answers.fresh : answers.cached
    },
  } as unknown as StackBridge
})
afterEach(() => {
  pushAuth({ status: 'signed-out' } as AuthState)
  window.stackBridge = undefined
})

test('the remembered account gives way to the fresh one, and both to signing out', async () => {
  const { result, act } = await renderHook(useAccount)
  // `toBe` compares identity, so this waits until the fresh object itself has replaced the cached
  // one.
  await vi.waitFor(() => expect(result.current.account).toBe(answers.fresh))
  expect(asked).toEqual([{ refresh: false }, { refresh: true }])

  // The hook's effect depends on the status alone. A new error under the same status therefore
  // fetches nothing, and the count stays at two.
  await act(() => pushAuth({ status: 'signed-in', error: 'No answer' } as AuthState))
  expect(asked).toHaveLength(2)
  await act(() => pushAuth({ status: 'signed-out' } as AuthState))
  expect(result.current.account).toBeUndefined()
})

test('a refresh in one view reaches the others; an empty memory changes nothing', async () => {
  const first = await renderHook(useAccount)
  const second = await renderHook(useAccount)
  // Two hooks with a cached and a fresh request each make four calls. Waiting for them leaves the
  // answers swapped in next to the explicit calls below.
  await vi.waitFor(() => expect(asked).toHaveLength(4))

  answers = { cached: account({}), fresh: account({ me, offline: true }) }
  await first.act(() => first.result.current.refresh({ force: true }))
  // The cached record now has no `me`, so it is not published and the second view keeps the forced
  // answer.
  await first.act(() => first.result.current.syncFromCache())
  expect(asked.slice(-2)).toEqual([{ refresh: true, force: true }, { refresh: false }])
  expect(second.result.current.account).toBe(answers.fresh)
})

test('without the service stack there is no account, and links open in the browser', async () => {
  window.stackBridge = undefined
  // The mock keeps the test from opening a real tab.
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  const { result } = await renderHook(() => ({ auth: useAuthState(), ...useAccount() }))
  expect(await result.current.refresh()).toBeUndefined()
  expect([result.current.auth, result.current.account]).toEqual([undefined, undefined])
  openInBrowser('https://example.com')
  expect(open).toHaveBeenCalledWith('https://example.com', '_blank', 'noopener,noreferrer')
  open.mockRestore()
})
