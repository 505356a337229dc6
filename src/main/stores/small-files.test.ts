/*
 * Checks that a file which is busy for one moment does not cost the user a setting, a session or
 * old chats. Each case sets up its files, makes the next read or copy fail once, and returns what
 * the code under test then reports. The shared body gives each case a fresh temporary folder and
 * compares the result.
 */
import { copyFileSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { createMemoryShell } from '../../platform/memory/shell.ts'
import type { AuthUser } from '../../shared/stack.ts'
import { migrateLegacyUserDataIfNeeded } from '../app/legacy-data.ts'
import { createMemorySwitch } from '../memory/memory-switch.ts'
import { createTokenStore } from '../stack/account/token-store.ts'
import { createConsentStore } from '../stack/telemetry/consent.ts'

// With `spy` the real functions keep working; only a call that is told to fail does so.
vi.mock(import('node:fs'), { spy: true })
afterEach(() => {
  // Also gives `console.info` back after the case that silences it.
  vi.restoreAllMocks()
})

/** Another program has the file open that is read or copied next, and lets go of it before the second try. */
const holdNextFile = (operation: typeof readFileSync | typeof copyFileSync) =>
  vi.mocked(operation).mockImplementationOnce(() => {
    // Thrown for one call only; the next call reaches the real function again.
    throw Object.assign(new Error('held'), { code: 'EBUSY' })
  })

test.each<[string, (folder: string) => unknown, unknown]>([
  [
    'a memory that was switched off stays off',
    (folder) => {
      const memory = createMemorySwitch(folder)
      memory.set(false)
      // Set after the change is stored and right before the read, or a read during the setup could
      // use up the failure.
      holdNextFile(readFileSync)
      return memory.isOn()
    },
    false,
  ],
  [
    'analytics that were refused stay off',
    (folder) => {
      const path = join(folder, 'consent.json')
      createConsentStore(path).setOperationalTelemetry(false)
      holdNextFile(readFileSync)
      // Asked of a second store on the same path, not of the one that took the change.
      return createConsentStore(path).get().operationalTelemetry
    },
    false,
  ],
  [
    'the user stays signed in',
    async (folder) => {
      const { secrets } = createMemoryShell()
      await secrets.unlock()
      const sessions = createTokenStore(join(folder, 'session'), secrets)
      const user = { user_id: 'user-1' } as AuthUser
      sessions.save({ session_token: 'token', refresh_token: 'next', expires_at_ms: 1, user })
      holdNextFile(readFileSync)
      return sessions.load()?.session_token
    },
    'token',
  ],
  [
    'the chats of an earlier version are taken over',
    (folder) => {
      const userData = join(folder, 'Orvane')
      mkdirSync(join(folder, 'tesselyn'))
      writeFileSync(join(folder, 'tesselyn', 'chat-history.json'), 'old chats')
      vi.spyOn(console, 'info').mockReturnValue()
      // Only the copy is held, so the `readFileSync` below gets straight through to the disk.
      holdNextFile(copyFileSync)
      migrateLegacyUserDataIfNeeded({ appData: folder, userData })
      return readFileSync(join(userData, 'chat-history.json'), 'utf8')
    },
    'old chats',
  ],
])('although another program holds the file for a moment, %s', async (_, read, expected) => {
  // `await` takes the plain values of most cases as well as the promise of the session case.
  expect(await read(mkdtempSync(join(tmpdir(), 'orvane-held-')))).toBe(expected)
})
