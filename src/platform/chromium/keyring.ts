import { spawnSync } from 'node:child_process'
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import type { ShellSecrets } from '../shell.ts'

/** Runs a program with this input; undefined when it is missing or fails. */
export type RunProgram = (program: string, args: string[], input?: string) => string | undefined

/** The user may first have to unlock the keyring. */
const UNLOCK_WITHIN_MS = 60_000

const runProgram: RunProgram = (program, args, input = '') => {
  const { status, stdout } = spawnSync(program, args, { input, encoding: 'utf8', timeout: UNLOCK_WITHIN_MS })
  return status === 0 ? stdout.trim() : undefined
}

interface Keyring {
  read(run: RunProgram): string | undefined
  write(run: RunProgram, key: string): void
}

const KEYRINGS: Partial<Record<string, (keyFile: string) => Keyring>> = {
  linux: () => ({
    read: (run) => run('secret-tool', ['lookup', 'application', 'orvane']),
    write: (run, key) => run('secret-tool', ['store', '--label=Orvane', 'application', 'orvane'], key),
  }),
  darwin: () => ({
    read: (run) => run('security', ['find-generic-password', '-s', 'Orvane', '-a', 'orvane', '-w']),
    // By way of its input, so that the key shows in no list of processes.
    write: (run, key) => run('security', ['-i'], `add-generic-password -s Orvane -a orvane -w ${key}\n`),
  }),
  win32: (keyFile) => {
    const file = `'${keyFile.replaceAll("'", "''")}'`
    const powershell = (run: RunProgram, command: string, input?: string) =>
      run('powershell', ['-NoProfile', '-Command', command], input)
    return {
      read: (run) =>
        powershell(run, `[Net.NetworkCredential]::new('', (Get-Content ${file} | ConvertTo-SecureString)).Password`),
      write: (run, key) =>
        powershell(
          run,
          `$input | ConvertTo-SecureString -AsPlainText -Force | ConvertFrom-SecureString | Set-Content ${file}`,
          key,
        ),
    }
  },
}

const IV_BYTES = 12
const TAG_BYTES = 16

/** Encrypts with a key that the user's keyring keeps. The keyring is asked once, when first needed. */
export function createKeyringSecrets({
  keyFile,
  platform = process.platform as string,
  run = runProgram,
}: {
  keyFile: string
  platform?: string
  run?: RunProgram
}): ShellSecrets {
  let asked: Buffer | undefined
  let wasAsked = false

  function askKeyring(): Buffer | undefined {
    const keyring = KEYRINGS[platform]?.(keyFile)
    if (!keyring) return
    if (!keyring.read(run)) keyring.write(run, randomBytes(32).toString('hex'))
    const key = Buffer.from(keyring.read(run) ?? '', 'hex')
    return key.length === 32 ? key : undefined
  }

  function key(): Buffer | undefined {
    if (!wasAsked) asked = askKeyring()
    wasAsked = true
    return asked
  }

  function needKey(): Buffer {
    const found = key()
    if (!found) throw new Error('This system has no keyring that Orvane can use.')
    return found
  }

  return {
    isAvailable: () => key() !== undefined,
    encrypt(text) {
      const iv = randomBytes(IV_BYTES)
      const cipher = createCipheriv('aes-256-gcm', needKey(), iv)
      const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return Buffer.concat([iv, cipher.getAuthTag(), sealed])
    },
    decrypt(secret) {
      const decipher = createDecipheriv('aes-256-gcm', needKey(), secret.subarray(0, IV_BYTES))
      decipher.setAuthTag(secret.subarray(IV_BYTES, IV_BYTES + TAG_BYTES))
      return decipher.update(secret.subarray(IV_BYTES + TAG_BYTES), undefined, 'utf8') + decipher.final('utf8')
    },
  }
}
