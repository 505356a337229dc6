import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

type Run = (program: string, args: string[]) => Promise<{ stdout: string }>

/** Whether the system runs Roblox Studio. False also where it cannot tell. */
export async function isStudioRunning({
  platform = process.platform as string,
  run = promisify(execFile) as Run,
} = {}): Promise<boolean> {
  try {
    if (platform === 'darwin') return (await run('pgrep', ['-x', 'RobloxStudio'])).stdout !== ''
    if (platform !== 'win32') return false
    const { stdout } = await run('tasklist', ['/FO', 'CSV', '/NH'])
    return /"RobloxStudio(Beta)?\.exe"/i.test(stdout)
  } catch {
    return false
  }
}
