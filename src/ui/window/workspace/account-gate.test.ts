/*
 * Follows the order of the checks: local mode or an unfinished Studio setup needs no gate, then
 * the sign-in comes before the Roblox user id.
 */
import { expect, test } from 'vitest'
import { computeAccountGate } from './account-gate.ts'

test.each([
  [{ mode: 'local', studioOnboarded: true }, 'none'],
  [{ mode: 'remote', studioOnboarded: false }, 'none'],
  [{ mode: 'remote', studioOnboarded: true, authStatus: 'signing-in' }, 'sign-in'],
  [{ mode: 'remote', studioOnboarded: true, authStatus: 'signed-in' }, 'roblox'],
  [{ mode: 'remote', studioOnboarded: true, authStatus: 'signed-in', robloxUserId: '7' }, 'none'],
] as const)('%j stops at %s', (input, gate) => {
  expect(computeAccountGate(input)).toBe(gate)
})
