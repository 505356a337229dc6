/*
 * Turns values of unknown shape into users and sessions, or into undefined when a required field
 * is missing. A session needs a valid user, and one taken from a backend answer also has its
 * expiry moved to the local clock.
 */
import { fieldsOf, isFilledText, isFiniteNumber } from '../../../shared/outside-data.ts'
import type { AuthUser } from '../../../shared/stack.ts'

export interface AuthSession {
  session_token: string
  /** On this machine's clock. */
  expires_at_ms: number
  refresh_token: string
  user: AuthUser
}

/**
 * Only user_id is required. Other listed fields become null unless they are strings, and unlisted
 * ones are dropped.
 */
export function normalizeUser(value: unknown): AuthUser | undefined {
  const fields = fieldsOf(value)
  if (!isFilledText(fields.user_id)) return undefined
  const text = (name: keyof AuthUser) => {
    const field = fields[name]
    return typeof field === 'string' ? field : null
  }
  return {
    user_id: fields.user_id,
    roblox_user_id: text('roblox_user_id'),
    email: text('email'),
    display_name: text('display_name'),
    username: text('username'),
    avatar_url: text('avatar_url'),
  }
}

/**
 * Does not look at whether the expiry has passed, and leaves it on the clock it came with.
 */
export function normalizeSession(value: unknown): AuthSession | undefined {
  const { session_token, expires_at_ms, refresh_token, user: given } = fieldsOf(value)
  const user = normalizeUser(given)
  if (!user || !isFilledText(session_token) || !isFilledText(refresh_token) || !isFiniteNumber(expires_at_ms)) return
  return { session_token, expires_at_ms, refresh_token, user }
}

/** Moves an expiry from the backend's clock to this machine's, which may be wrong by hours. */
export const onLocalClock = (expiresAtMs: number, serverTimeMs: unknown): number =>
  isFiniteNumber(serverTimeMs) ? Date.now() + (expiresAtMs - serverTimeMs) : expiresAtMs

/** The session in an answer of the backend. */
export function sessionFromAnswer(answer: unknown): AuthSession | undefined {
  const session = normalizeSession(answer)
  // An expiry of 10,000 with a server time of 4,000 leaves 6,000 ms, counted from this machine's
  // present time.
  return session && { ...session, expires_at_ms: onLocalClock(session.expires_at_ms, fieldsOf(answer).server_time_ms) }
}
