/*
 * Runs one table of modes and auth states through both functions, so that a row fixes the gate
 * together with whether the chats are held back.
 */
import { expect, test } from 'vitest'
import type { AuthState } from '../../shared/stack.ts'
import { accountGate, isGated } from './account-gate.ts'

const stateOf = (status: AuthState['status'], robloxUserId: string | null = null): AuthState => ({
  status,
  user: {
    user_id: 'u',
    roblox_user_id: robloxUserId,
    email: null,
    display_name: null,
    username: null,
    avatar_url: null,
  },
  ephemeral: false,
  error: null,
})

// Only the last row parts the two results: signed in with a Roblox id gives "none", yet
// isSigningOut already holds the chats.
test.each([
  ['local', stateOf('signed-out'), 'none', false],
  ['remote', undefined, 'sign-in', true],
  ['remote', stateOf('signing-in', '7'), 'sign-in', true],
  ['remote', stateOf('signed-in'), 'roblox', true],
  ['remote', stateOf('signed-in', '7'), 'none', false],
  ['remote', { ...stateOf('signed-in', '7'), isSigningOut: true }, 'none', true],
] as const)('in %s mode, %j stops at %s', (mode, auth, gate, holdsChats) => {
  expect([accountGate(mode, auth), isGated(mode, auth)]).toEqual([gate, holdsChats])
})
