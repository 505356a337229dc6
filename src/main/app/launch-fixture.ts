import { EventEmitter } from 'node:events'
import { createMemoryShell, type MemoryShellOptions } from '../../platform/memory/shell.ts'
import { start } from './start.ts'
// The application loads it once it has started, and a test may be over by then.
import '../agent/core.ts'

/** Stands for Node's process, whose failures the test makes up. */
export const createFailures = () =>
  Object.assign(new EventEmitter(), {
    stdout: new EventEmitter(),
    stderr: new EventEmitter(),
  }) as unknown as NodeJS.Process

/** The whole main process on a desktop in memory, for tests. `prepare` fills the data folder before the start. */
export async function launchInMemory(options?: MemoryShellOptions, prepare?: (userData: string) => void) {
  const shell = createMemoryShell(options)
  prepare?.(shell.app.folder('userData'))
  const { desktop } = shell
  const failures = createFailures()
  await start(shell, failures)
  return {
    ...shell,
    /** Where failures turn up that nothing caught. */
    failures,
    /** What the page of the open window can ask. */
    get page() {
      return desktop.window().page.bridges
    },
  }
}
