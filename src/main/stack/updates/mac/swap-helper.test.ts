import { spawnSync } from 'node:child_process'
import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { createMac, writeBundle } from './mac-fixture.ts'
import { writeSwapHelper } from './swap-helper.ts'

interface Case {
  /** Replaces programs of the Mac. */
  programs?: Record<string, string>
  pid?: string
  relaunch?: string
  crashes?: boolean
}

/** An `mv` that does something else when its source matches the pattern. */
const mvThat = (pattern: string, action: string) => ({ mv: `case $1 in ${pattern}) ${action} ;; esac; /bin/mv "$@"` })

describe.skipIf(process.platform === 'win32')('the swap script (needs a POSIX shell)', () => {
  test.each<[string, Case, number, string, string, string[]]>([
    ['the new version stays up', {}, 0, 'new app is up', '1.3.0', ['1.3.0']],
    ['no relaunch is wanted', { relaunch: '0' }, 0, 'swapped', '1.3.0', []],
    ['the new version crashes', { crashes: true }, 6, 'rolling back', '1.2.3', ['1.3.0', '1.2.3']],
    ['the process id is none', { pid: '1; false' }, 2, 'bad pid', '1.2.3', []],
    ['the application never exits', { pid: String(process.pid) }, 3, 'update skipped', '1.2.3', []],
    ['the old bundle cannot move', { programs: { mv: 'exit 1' } }, 4, 'old app aside', '1.2.3', ['1.2.3']],
    ['the new bundle cannot move', { programs: mvThat('*/staging/*', 'exit 1') }, 5, 'restoring', '1.2.3', ['1.2.3']],
    [
      'a signal comes between the moves',
      { programs: mvThat('*/staging/*', 'kill $PPID; exit 1') },
      7,
      'signal',
      '1.2.3',
      [],
    ],
  ])('%s', (_, { programs = {}, pid, relaunch = '1', crashes }, status, lastLine, installed, opened) => {
    const mac = createMac()
    const staged = writeBundle(join(mac.updatesDir, 'staging/1.3.0/Orvane.app'), '1.3.0')
    writeFileSync(join(staged, 'com.apple.quarantine'), '')
    if (crashes) writeFileSync(join(staged, 'crashes'), '')
    if (!pid) writeBundle(`${mac.target}.old`, '1.0.0')
    for (const [name, body] of Object.entries(programs)) mac.setProgram(name, body)

    const args = [pid ?? String(spawnSync('true').pid), mac.target, staged, relaunch, '30']
    const run = spawnSync('/bin/sh', [writeSwapHelper(mac.updatesDir), ...args], { env: { PATH: mac.path } })

    expect(run.stdout.toString()).toMatch(new RegExp(`\\[orvane-swap] [\\d-]{10}T[\\d:]{8} .*${lastLine}\n$`))
    expect([run.status, mac.installedVersion(), mac.openedVersions()]).toEqual([status, installed, opened])
    expect(readdirSync(mac.installDir)).toEqual(['Orvane.app'])
    expect(readdirSync(mac.target)).toEqual(['Contents'])
  })
})
