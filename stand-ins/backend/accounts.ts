import { randomUUID } from 'node:crypto'
import type { AuthUser } from '../../src/shared/stack.ts'

const DEFAULT_USER: AuthUser = {
  user_id: 'user-1',
  roblox_user_id: '4815162',
  email: 'robin@example.com',
  display_name: 'Robin Builder',
  username: 'robin_builds',
  avatar_url: null,
}

interface Claims {
  user: AuthUser
  expiresAtMs: number
}

/** Refresh tokens that were used or revoked, and sessions that were ended. Shared by all backends of the process. */
const deadTokens = new Set<string>()

/** A token carries its claims, so that a later backend accepts it. */
const issue = (kind: string, claims: Claims) =>
  `${kind}_${randomUUID()}.${Buffer.from(JSON.stringify(claims)).toString('base64url')}`

/** Users and their sessions. */
export function createAccounts(tokens: { session: string[]; refresh: string[] }) {
  const users = new Map<string, AuthUser>()
  let nextUser = DEFAULT_USER
  let sessionMs = 3_600_000

  function userOf(kind: string, token: unknown): AuthUser | undefined {
    if (typeof token !== 'string' || !token.startsWith(`${kind}_`) || deadTokens.has(token)) return undefined
    const { user, expiresAtMs }: Claims = JSON.parse(Buffer.from(token.split('.')[1] ?? '', 'base64url').toString())
    return expiresAtMs > Date.now() ? (users.get(user.user_id) ?? user) : undefined
  }

  function openSession(user = nextUser) {
    const now = Date.now()
    const session_token = issue('session', { user, expiresAtMs: now + sessionMs })
    const refresh_token = issue('refresh', { user, expiresAtMs: Number.MAX_SAFE_INTEGER })
    tokens.session.push(session_token)
    tokens.refresh.push(refresh_token)
    return { session_token, refresh_token, expires_at_ms: now + sessionMs, server_time_ms: now, user }
  }

  return {
    openSession,
    userOfSession: (token: unknown) => userOf('session', token),
    /** A refresh token works once. */
    refresh(token: unknown) {
      const user = userOf('refresh', token)
      deadTokens.add(String(token))
      return user && openSession(user)
    },
    revoke: (token: unknown) => void deadTokens.add(String(token)),
    controls: {
      /** Changes the user who signs in from now on. With the same `user_id`, the open session's account changes too. */
      setUser(fields: Partial<AuthUser>) {
        nextUser = { ...nextUser, ...fields }
        users.set(nextUser.user_id, nextUser)
      },
      /** How long the sessions last that are opened from now on. */
      setSessionMs(ms: number) {
        sessionMs = ms
      },
      /** Refuses all session tokens issued so far. Their refresh tokens still work. */
      expireSessions() {
        for (const token of tokens.session) deadTokens.add(token)
      },
      revokeRefreshTokens() {
        for (const token of tokens.refresh) deadTokens.add(token)
      },
    },
  }
}
