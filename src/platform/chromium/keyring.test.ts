import { expect, test } from 'vitest'
import { createKeyringSecrets, type ProgramResult, type RunProgram } from './keyring.ts'

const ends = (code: number | null, output = '', errors = ''): ProgramResult => ({ code, output, errors })

/** The user's keyring as `secret-tool` and `security` reach it. Each failure takes the place of one read. */
function userKeyring(failures: ProgramResult[] = []): RunProgram {
  let kept: string | undefined
  return async (program, [action], input) => {
    if (action === 'store' || action === '-i') kept = input?.trim().split(' ').at(-1)
    const failure = action === 'lookup' || action === 'find-generic-password' ? failures.shift() : undefined
    return failure ?? (kept ? ends(0, kept) : ends(program === 'security' ? 44 : 1))
  }
}

async function unlocked(run: RunProgram, platform = 'linux') {
  const secrets = createKeyringSecrets({ keyFile: '', platform, run })
  await Promise.all([secrets.unlock(), secrets.unlock()])
  return secrets
}

test('what one session encrypts the next can read, with the same keyring only', async () => {
  const run = userKeyring()
  const secret = (await unlocked(run)).encrypt('My key ✓')
  expect(secret.toString()).not.toContain('My key')
  expect((await unlocked(run)).decrypt(secret)).toBe('My key ✓')
  const other = await unlocked(userKeyring())
  expect(() => other.decrypt(secret)).toThrow()
})

test.each([
  ['there is no such program', 'linux', ends(null)],
  ['the keyring stays locked', 'linux', ends(1)],
  ['the system is not known', 'plan9', ends(0, 'ab'.repeat(32))],
])('encryption is unavailable when %s', async (_, platform, answer) => {
  const secrets = await unlocked(async () => answer, platform)
  expect(secrets.isAvailable()).toBe(false)
  expect(() => secrets.encrypt('x')).toThrow('no keyring')
})

test.each([
  ['the service does not answer', 'linux', ends(1, '', 'Cannot autolaunch D-Bus')],
  ['the user leaves it locked', 'linux', ends(1)],
  ['the user never answers', 'linux', ends(null)],
  ['the user denies access', 'darwin', ends(128)],
])('the key outlasts a read that fails because %s', async (_, platform, failure) => {
  const failures: ProgramResult[] = []
  const run = userKeyring(failures)
  const secret = (await unlocked(run, platform)).encrypt('My key')
  failures.push(failure)
  expect((await unlocked(run, platform)).isAvailable()).toBe(false)
  expect((await unlocked(run, platform)).decrypt(secret)).toBe('My key')
})
