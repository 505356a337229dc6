import { mkdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { tempFolder } from '../updates-fixture.ts'

/** Apple's programs. A zip is a gzipped tar here, a property list has lines "key=value", and nothing sleeps. */
const PROGRAMS = {
  zipinfo: 'tar -tzf "$2"',
  ditto: 'tar -xzf "$3" -C "$4"',
  codesign: '[ ! -e "$4/unsigned" ] || { echo "not signed at all" >&2; exit 1; }',
  plutil: 'sed -n "s/^$2=//p" "$6"',
  open: 'grep Version "$1/Contents/Info.plist" >>"$MAC/opened"; [ -e "$1/crashes" ] || echo "$1/Contents/MacOS/Orvane" >>"$MAC/running"',
  ps: 'echo "/Volumes/Copy$MAC/Applications/Orvane.app/Contents/MacOS/Orvane"; cat "$MAC/running"',
  xattr: 'rm "$3/$2"',
}

export const plist = (version: string, id = 'com.tesselyn.app') =>
  `CFBundleIdentifier=${id}\nCFBundleShortVersionString=${version}\n`

export function writeBundle(bundle: string, version: string): string {
  mkdirSync(join(bundle, 'Contents'), { recursive: true })
  writeFileSync(join(bundle, 'Contents/Info.plist'), plist(version))
  return bundle
}

const versionsIn = (file: string) => readFileSync(file, 'utf8').match(/\d+\.\d+\.\d+/g) ?? []

/** A Mac of plain folders with version 1.2.3 installed, under a path that a careless script would trip over. */
export function createMac() {
  const root = join(tempFolder(), `Robin's "Mac" $(false) [1]`)
  const bin = join(root, 'bin')
  mkdirSync(bin, { recursive: true })
  const setProgram = (name: string, body: string) =>
    writeFileSync(join(bin, name), `#!/bin/sh\nMAC=\${0%/bin/*}\n${body}\n`, { mode: 0o755 })
  for (const [name, body] of Object.entries(PROGRAMS)) setProgram(name, body)
  symlinkSync('/usr/bin/true', join(bin, 'sleep'))
  for (const list of ['opened', 'running']) writeFileSync(join(root, list), '')
  const installDir = join(root, 'Applications')
  const target = writeBundle(join(installDir, 'Orvane.app'), '1.2.3')

  return {
    bin,
    installDir,
    target,
    setProgram,
    userDataDir: join(root, 'data'),
    updatesDir: join(root, 'data/updates'),
    path: `${bin}:/usr/bin:/bin`,
    installedVersion: () => versionsIn(join(target, 'Contents/Info.plist'))[0],
    openedVersions: () => versionsIn(join(root, 'opened')),
  }
}

export type Mac = ReturnType<typeof createMac>
