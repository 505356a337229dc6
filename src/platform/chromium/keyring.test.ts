import { expect, test } from 'vitest'
import { createKeyringSecrets, type RunProgram } from './keyring.ts'

/** The user's keyring as `secret-tool` reaches it. */
function userKeyring(): RunProgram {
  let kept: string | undefined
  return (_program, [action], input) => {
    if (action === 'store') kept = input
    return kept
  }
}

test('what one session encrypts the next can read, with the same keyring only', () => {
  const run = userKeyring()
  const secretsWith = (run: RunProgram) => createKeyringSecrets({ keyFile: '', platform: 'linux', run })
  const secret = secretsWith(run).encrypt('My key ✓')
  expect(secret.toString()).not.toContain('My key')
  expect(secretsWith(run).decrypt(secret)).toBe('My key ✓')
  expect(() => secretsWith(userKeyring()).decrypt(secret)).toThrow()
})

test.each([
  ['there is no such program', 'linux', () => undefined],
  ['the keyring stays locked', 'linux', () => ''],
  ['the system is not known', 'plan9', () => 'ab'.repeat(32)],
])('encryption is unavailable when %s', (_, platform, run) => {
  const secrets = createKeyringSecrets({ keyFile: '', platform, run })
  expect(secrets.isAvailable()).toBe(false)
  expect(() => secrets.encrypt('x')).toThrow('no keyring')
})
