import { execFile } from 'node:child_process'
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import type { ShellSecrets } from '../shell.ts'

/** The exit code is null when the program is missing or does not end in time. */
export interface ProgramResult {
  code: number | null
  output: string
  errors: string
}

export type RunProgram = (program: string, args: string[], input?: string) => Promise<ProgramResult>

/** The user may first have to unlock the keyring. */
const UNLOCK_WITHIN_MS = 60_000
const MAC_ITEM_NOT_FOUND = 44

const runProgram: RunProgram = (program, args, input = '') =>
  new Promise((resolve) => {
    // With the module path of a PowerShell 7 terminal, Windows PowerShell cannot load its security module.
    const env = Object.fromEntries(Object.entries(process.env).filter(([name]) => !/^PSModulePath$/i.test(name)))
    const child = execFile(program, args, { env, timeout: UNLOCK_WITHIN_MS }, (error, stdout, stderr) => {
      const code = error ? error.code : 0
      resolve({ code: typeof code === 'number' ? code : null, output: stdout.trim(), errors: stderr.trim() })
    })
    // A program that is missing, or does not read, has its error reported above.
    child.stdin?.on('error', () => {}).end(input)
  })

interface Keyring {
  read(): Promise<ProgramResult>
  /** Whether a read failed because there is no key yet. After any other failure a new key would replace the old. */
  isEmpty(failedRead: ProgramResult): Promise<boolean>
  write(key: string): Promise<unknown>
}

const KEYRINGS: Partial<Record<string, (run: RunProgram, keyFile: string) => Keyring>> = {
  linux: (run) => ({
    read: () => run('secret-tool', ['lookup', 'application', 'orvane']),
    // A lookup also fails without a word when the user leaves the keyring locked. A search lists locked items too.
    isEmpty: async ({ code, errors }) =>
      code === 1 && errors === '' && (await run('secret-tool', ['search', 'application', 'orvane'])).output === '',
    write: (key) => run('secret-tool', ['store', '--label=Orvane', 'application', 'orvane'], key),
  }),
  darwin: (run) => ({
    read: () => run('security', ['find-generic-password', '-s', 'Orvane', '-a', 'orvane', '-w']),
    isEmpty: async ({ code }) => code === MAC_ITEM_NOT_FOUND,
    // By way of its input, so that the key shows in no list of processes.
    write: (key) => run('security', ['-i'], `add-generic-password -s Orvane -a orvane -w ${key}\n`),
  }),
  win32: (run, keyFile) => {
    const file = `'${keyFile.replaceAll("'", "''")}'`
    const powershell = (command: string, input?: string) =>
      run('powershell', ['-NoProfile', '-Command', command], input)
    return {
      read: () =>
        powershell(`[Net.NetworkCredential]::new('', (Get-Content ${file} | ConvertTo-SecureString)).Password`),
      isEmpty: async () => !existsSync(keyFile),
      write: (key) =>
        powershell(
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
  let key: Buffer | undefined
  let asking: Promise<void> | undefined

  async function askKeyring() {
    const keyring = KEYRINGS[platform]?.(run, keyFile)
    if (!keyring) return
    let read = await keyring.read()
    if (read.output === '' && (await keyring.isEmpty(read))) {
      await keyring.write(randomBytes(32).toString('hex'))
      read = await keyring.read()
    }
    const found = Buffer.from(read.code === 0 ? read.output : '', 'hex')
    if (found.length === 32) key = found
  }

  function needKey(): Buffer {
    if (!key) throw new Error('This system has no keyring that Orvane can use.')
    return key
  }

  return {
    unlock() {
      asking ??= askKeyring()
      return asking
    },
    isAvailable: () => key !== undefined,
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
