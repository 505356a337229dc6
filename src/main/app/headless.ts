/*
 * Recognises and strips the argument for a headless launch, and runs a countdown that a connection
 * cancels.
 */
import { HEADLESS_ARG } from '../outside-mcp/launcher.ts'

export const isHeadlessLaunch = (commandLine: readonly string[]): boolean => commandLine.includes(HEADLESS_ARG)

export const withoutHeadless = (commandLine: readonly string[]): string[] =>
  commandLine.filter((argument) => argument !== HEADLESS_ARG)

/** Acts once nobody has been connected for this long. */
export function createIdleExit(idleMs: number, onIdle: () => void) {
  let timer: NodeJS.Timeout | undefined
  const cancel = () => clearTimeout(timer)
  return {
    cancel,
    // Each call restarts the wait, so a repeated 0 counts from the latest one.
    update(connections: number): void {
      cancel()
      if (connections === 0) timer = setTimeout(onIdle, idleMs)
    },
  }
}
