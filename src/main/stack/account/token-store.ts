import { readFileSync, rmSync } from 'node:fs'
import type { ShellSecrets } from '../../../platform/shell.ts'
import { fieldsOf } from '../../../shared/outside-data.ts'
import { replaceFileSync } from '../../stores/small-files.ts'
import { whenFreeSync } from '../../stores/when-free.ts'
import { type AuthSession, normalizeSession } from './auth-session.ts'

type SaveResult = { persisted: true } | { persisted: false; reason: 'encryption-unavailable' | 'write-failed' }

const OWNER_ONLY = 0o600

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException).code ?? 'unknown'

/**
 * Keeps the session across launches, encrypted or not at all. It writes synchronously: a refresh token works once, so
 * its successor has to be on the disk before a sign-out or a quit can come between.
 */
export function createTokenStore(path: string, secrets: ShellSecrets) {
  function encryptionAvailable(): boolean {
    try {
      return secrets.isAvailable()
    } catch {
      return false
    }
  }

  function encrypt(text: string): Buffer | undefined {
    try {
      return encryptionAvailable() ? secrets.encrypt(text) : undefined
    } catch {
      return undefined
    }
  }

  function clear(): void {
    try {
      rmSync(path, { force: true })
    } catch (error) {
      console.warn(`[auth] could not remove the stored session: ${codeOf(error)}`)
    }
  }

  return {
    encryptionAvailable,
    clear,

    /** A file that cannot be used reads as no session and stays where it is. */
    load(): AuthSession | undefined {
      try {
        const bytes = whenFreeSync(() => readFileSync(path))
        const file = encryptionAvailable() ? fieldsOf(JSON.parse(secrets.decrypt(bytes))) : {}
        return file.version === 1 ? normalizeSession(file.session) : undefined
      } catch {
        return undefined
      }
    },

    /** A save that fails leaves no older session behind. */
    save(session: AuthSession): SaveResult {
      const bytes = encrypt(JSON.stringify({ version: 1, session }))
      if (!bytes) {
        clear()
        return { persisted: false, reason: 'encryption-unavailable' }
      }
      try {
        replaceFileSync(path, bytes, { mode: OWNER_ONLY })
        return { persisted: true }
      } catch (error) {
        console.error(`[auth] could not persist the session: ${codeOf(error)}`)
        clear()
        return { persisted: false, reason: 'write-failed' }
      }
    },
  }
}

export type TokenStore = ReturnType<typeof createTokenStore>
