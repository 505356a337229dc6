import { mkdirSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/** The keyring programs of Linux and macOS, with the exit codes by which they say that there is no secret yet. */
const programs = (file: string) => ({
  'secret-tool': `[ "$1" = store ] && exec cat > ${file}\n[ -f ${file} ] && cat ${file}`,
  security: `[ "$1" = -i ] && exec sed 's/.* -w //' > ${file}\n[ -f ${file} ] || exit 44\ncat ${file}`,
})

/**
 * A PATH on which the application finds a keyring of the test's own, never the developer's. The secret lies in
 * `secretFile`; without one, the keyring fails.
 */
export function pathWithKeyring(home: string, secretFile: string | undefined): string {
  const folders = (process.env.PATH ?? '').split(delimiter)
  if (process.platform === 'win32') {
    // There the real PowerShell is harmless: it keeps the protected secret in the data folder.
    return folders.filter((folder) => secretFile || !/powershell/i.test(folder)).join(delimiter)
  }
  const bin = join(home, 'keyring')
  mkdirSync(bin)
  for (const [name, script] of Object.entries(programs(`'${secretFile}'`))) {
    const lines = secretFile ? script : 'echo "No keyring is running." >&2\nexit 1'
    writeFileSync(join(bin, name), `#!/bin/sh\n${lines}\n`, { mode: 0o755 })
  }
  return [bin, ...folders].join(delimiter)
}
