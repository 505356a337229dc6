// What the installer asks of the operating system.
import { existsSync } from 'node:fs'
import { mkdir, statfs } from 'node:fs/promises'
import { dirname, join, relative } from 'node:path'
import { cutHead } from '../../shared/text.ts'
import { runProgram } from '../run-program.ts'
import { InstallError } from './download.ts'
import { BLENDER_MAC_TEAM_ID } from './release.ts'

/** Runs a program, in `folder` if there is one, and resolves with all that it printed. */
export type Run = (command: string, args: string[], folder?: string) => Promise<string>

export const defaultRun: Run = async (command, args, folder) => {
  const { stdout, stderr, failure } = await runProgram(command, args, { cwd: folder, maxBuffer: 8 * 1024 * 1024 })
  const output = stdout + stderr
  if (failure) throw new Error(`${command} failed: ${cutHead(output.trim(), 300) || failure.message}`)
  return output
}

/** On Windows by its full path: Git's tar can come first on the PATH, and that one reads no zip archive. */
const systemTar = ({ SystemRoot } = process.env) => (SystemRoot ? join(SystemRoot, 'System32', 'tar.exe') : 'tar')

/**
 * Unpacks an archive into `dest`, by relative paths: Windows' tar cannot open a path with letters outside the system's
 * code page, and a user's name often stands in it.
 */
export const extractArchive = (run: Run, archive: string, dest: string) =>
  run(systemTar(), ['-xf', relative(dest, archive)], dest)

export async function defaultFreeBytes(dir: string): Promise<number> {
  let folder = dir
  while (!existsSync(folder) && dirname(folder) !== folder) folder = dirname(folder)
  const { bavail, bsize } = await statfs(folder)
  return bavail * bsize
}

/** For a program whose failure changes nothing, such as detaching what is not attached. */
export const tryRun = (run: Run, command: string, args: string[]): Promise<string> => run(command, args).catch(() => '')

export const detachDmg = (run: Run, mountPoint: string) => tryRun(run, 'hdiutil', ['detach', mountPoint, '-force'])

/** Copies Blender.app out of the disk image into `dest`. */
export async function extractDmg(run: Run, dmg: string, mountPoint: string, dest: string) {
  await mkdir(mountPoint, { recursive: true })
  try {
    await run('hdiutil', [
      'attach',
      dmg,
      '-nobrowse',
      '-readonly',
      '-noverify',
      '-noautoopen',
      '-mountpoint',
      mountPoint,
    ])
    await run('ditto', [join(mountPoint, 'Blender.app'), join(dest, 'Blender.app')])
  } finally {
    await detachDmg(run, mountPoint)
  }
}

export async function verifyMacSignature(run: Run, app: string) {
  await run('codesign', ['--verify', '--deep', '--strict', app]).catch((cause) => {
    console.warn('[blender] signature check failed', { cause })
    throw new InstallError('The downloaded Blender failed its signature check, so it was not installed. Try again.')
  })
  const details = await tryRun(run, 'codesign', ['-dv', '--verbose=2', app])
  if (details.match(/TeamIdentifier=(\S+)/)?.[1] !== BLENDER_MAC_TEAM_ID) {
    throw new InstallError('The downloaded Blender is not signed by the Blender Foundation, so it was not installed.')
  }
}
