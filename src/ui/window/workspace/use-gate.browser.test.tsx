/*
 * Drives useGate with a test bridge and fake timers, from the sign-in through the link to Roblox
 * until the gate is gone. Pushed sign-in states change the stage, and advancing the clock changes
 * the phase.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { renderHook } from 'vitest-browser-react'
import type { AuthState } from '../../../shared/stack.ts'
import { createTestBridge } from '../../testing/bridge-fixture.ts'
import { useGate } from './use-gate.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  window.tesselyn = undefined
  window.stackBridge = undefined
  vi.useRealTimers()
})

const person = (roblox_user_id: string | null): AuthState => ({
  status: 'signed-in',
  user: { user_id: 'u', roblox_user_id, email: null, display_name: 'Ada', username: null, avatar_url: null },
  ephemeral: false,
  error: null,
})
const NOBODY: AuthState = { status: 'signed-out', user: null, ephemeral: false, error: null }

async function open(mode: 'remote' | 'local', auth: AuthState) {
  const app = createTestBridge({ address: 'stack=account' })
  app.answer({ 'stack:getAuthState': () => auth })
  Object.assign(window, { tesselyn: app.tesselyn, stackBridge: app.stackBridge })
  const { result, act } = await renderHook(() => useGate(mode, true))
  const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
  // Advancing by zero lets pending promises settle, so the first sign-in state is in before a test
  // reads the gate.
  await pass(0)
  return {
    pass,
    become: (next: AuthState) => act(() => app.push('stack:authChanged', next)),
    gate: () => (result.current ? `${result.current.stage} ${result.current.phase}` : 'none'),
  }
}

test('after the sign-in and the link to Roblox, the gate shows a welcome and opens', async () => {
  const { gate, become, pass } = await open('remote', NOBODY)
  expect(gate()).toBe('sign-in active')
  await become(person(null))
  expect(gate()).toBe('roblox active')
  await become(person('1'))
  expect(gate()).toBe('roblox success')
  await pass(1800)
  expect(gate()).toBe('roblox exiting')

  // Signing out while the gate is leaving makes it active again and cancels the timer that would
  // have removed it, so it still stands after 5000 ms.
  await become(NOBODY)
  await pass(5000)
  expect(gate()).toBe('sign-in active')
  await become(person('1'))
  // The welcome takes 1800 ms and the exit 280 ms, so the gate goes at 2080. It keeps the stage
  // 'sign-in' until then, as this user is already linked.
  await pass(2079)
  expect(gate()).toBe('sign-in exiting')
  await pass(1)
  expect(gate()).toBe('none')
})

// A gate that never opened has nothing to close, so no welcome appears either.
test.each([
  ['without a backend', 'local', NOBODY],
  ['to whoever is signed in', 'remote', person('1')],
] as const)('it is never seen %s', async (_, mode, auth) => {
  const { gate } = await open(mode, auth)
  expect(gate()).toBe('none')
})
