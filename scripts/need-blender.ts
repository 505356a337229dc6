// The real Blender that tests and benchmarks run against.
import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { findOnPath } from '../src/platform/chromium/programs.ts'

const KEYRING = '/usr/share/keyrings/debian-archive-keyring.gpg'
const PACKAGES = ['blender', 'python3-numpy', 'python3-cattr', 'python3-requests', 'libegl1', 'libgl1']

/** Starts the unpacked Blender with its own C library, so that it runs on any Debian release. */
const LAUNCHER = `#!/bin/sh
R=\${0%/*}/root/usr; L=$R/lib/x86_64-linux-gnu
export BLENDER_SYSTEM_RESOURCES="$R/share/blender" BLENDER_SYSTEM_PYTHON="$R" __EGL_VENDOR_LIBRARY_DIRS="$R/share/glvnd/egl_vendor.d"
exec "$L/ld-linux-x86-64.so.2" --library-path "$L:$R/lib:$L/blas:$L/lapack:$L/pulseaudio" "$R/bin/blender" "$@"
`

const run = (command: string, args: string[]) =>
  execFileSync(command, args, { encoding: 'utf8', stdio: ['ignore', 'pipe', 'pipe'], maxBuffer: 64 * 1024 * 1024 })

/** The mirror that this machine uses; undefined where it is no Debian. */
function debianMirror(): string | undefined {
  if (process.arch !== 'x64' || !existsSync(KEYRING) || !findOnPath(['apt-get'])) return undefined
  const sources = run('apt-get', ['indextargets', '--no-release-info', '--format', '$(REPO_URI)']).split('\n')
  return sources.find((address) => address.includes('debian') && !address.includes('security'))
}

/** Downloads with a package state of its own and unpacks: nothing is installed, and no root is needed. */
function unpack(mirror: string, suite: string, folder: string) {
  mkdirSync(dirname(folder), { recursive: true })
  const staging = mkdtempSync(`${folder}-`)
  const apt = join(staging, 'apt')
  try {
    for (const path of ['lists/partial', 'archives/partial', 'parts']) mkdirSync(join(apt, path), { recursive: true })
    writeFileSync(join(apt, 'status'), '')
    writeFileSync(join(apt, 'sources.list'), `deb [signed-by=${KEYRING}] ${mirror} ${suite} main\n`)
    const settings = Object.entries({
      'Dir::State': apt,
      'Dir::State::status': join(apt, 'status'),
      'Dir::Cache': apt,
      'Dir::Etc::SourceList': join(apt, 'sources.list'),
      'Dir::Etc::SourceParts': join(apt, 'parts'),
      'Acquire::Retries': 3,
    }).flatMap(([name, value]) => ['-o', `${name}=${value}`])
    run('apt-get', [...settings, 'update'])
    run('apt-get', [...settings, 'install', '--yes', '--download-only', '--no-install-recommends', ...PACKAGES])
    for (const file of readdirSync(join(apt, 'archives')).filter((name) => name.endsWith('.deb'))) {
      run('dpkg-deb', ['-x', join(apt, 'archives', file), join(staging, 'root')])
    }
    rmSync(apt, { recursive: true })
    writeFileSync(join(staging, 'blender'), LAUNCHER, { mode: 0o755 })
    // Another test process may have been faster.
    if (!existsSync(folder)) renameSync(staging, folder)
  } finally {
    rmSync(staging, { recursive: true, force: true })
  }
}

/**
 * The path of a Blender: the one that TESSELYN_BLENDER_PATH names; on Debian, that of the suite in ORVANE_BLENDER_SUITE
 * (trixie has 4.3, sid 5.2), unpacked once into a cache; else an installed one. Undefined when there is none.
 */
export function needBlender(): string | undefined {
  const { TESSELYN_BLENDER_PATH, ORVANE_BLENDER_SUITE: suite = 'trixie', XDG_CACHE_HOME } = process.env
  if (TESSELYN_BLENDER_PATH) return TESSELYN_BLENDER_PATH
  const folder = join(XDG_CACHE_HOME ?? join(homedir(), '.cache'), 'orvane', `blender-${suite}`)
  const cached = join(folder, 'blender')
  if (existsSync(cached)) return cached
  const mirror = debianMirror()
  if (!mirror) return findOnPath(['blender']) ?? ['/Applications/Blender.app/Contents/MacOS/Blender'].find(existsSync)
  console.log(`Unpacking the Blender of Debian ${suite} into ${folder} (once; 1.2 GB, a minute or two) …`)
  unpack(mirror, suite, folder)
  return cached
}
