import { runProgram } from '../run-program.ts'

/** Whether the system runs Roblox Studio. False also where it cannot tell. */
export async function isStudioRunning({
  platform = process.platform as string,
  run = runProgram as (program: string, args: string[]) => Promise<{ stdout: string }>,
} = {}): Promise<boolean> {
  if (platform === 'darwin') return (await run('pgrep', ['-x', 'RobloxStudio'])).stdout !== ''
  if (platform !== 'win32') return false
  const { stdout } = await run('tasklist', ['/FO', 'CSV', '/NH'])
  return /"RobloxStudio(Beta)?\.exe"/i.test(stdout)
}
