/*
 * Holds the nonce of one sign-in under way, with a deadline on this machine's clock. Callers need
 * both checks, because matches does not look at the deadline.
 */
import { randomBytes, timingSafeEqual } from 'node:crypto'
import { clamp } from '../../../shared/numbers.ts'
import { fieldsOf, isFiniteNumber } from '../../../shared/outside-data.ts'
import { onLocalClock } from './auth-session.ts'

const NONCE_BYTES = 32
const MIN_NONCE_TTL_MS = 30_000
const MAX_NONCE_TTL_MS = 900_000

export const randomNonce = (): string => randomBytes(NONCE_BYTES).toString('base64url')

/** A sign-in that waits for the browser's link. `startAnswer` is what the backend said when it took the nonce. */
export function createPendingSignIn(nonce: string, startAnswer: unknown) {
  const { expires_at_ms, server_time_ms } = fieldsOf(startAnswer)
  const now = Date.now()
  const offeredMs = isFiniteNumber(expires_at_ms) ? onLocalClock(expires_at_ms, server_time_ms) - now : MAX_NONCE_TTL_MS
  // An offer of 5 seconds is raised to 30, and one of an hour is lowered to 15 minutes, which is
  // also what an answer without an expiry gets.
  const expiresAtMs = now + clamp(offeredMs, MIN_NONCE_TTL_MS, MAX_NONCE_TTL_MS)

  return {
    hasExpired: () => expiresAtMs <= Date.now(),
    matches(given: string): boolean {
      const [ours, theirs] = [Buffer.from(nonce), Buffer.from(given)]
      // timingSafeEqual throws on buffers of unequal length, so the lengths are compared first.
      return ours.length === theirs.length && timingSafeEqual(ours, theirs)
    },
  }
}

export type PendingSignIn = ReturnType<typeof createPendingSignIn>
