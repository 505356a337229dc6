import type { ShellApp } from '../../platform/shell.ts'
import { raceWithTimeout } from '../../shared/timing.ts'

/** Where Node tells of failures that nothing caught. */
export type FailureEvents = Pick<NodeJS.Process, 'on' | 'stdout' | 'stderr'>

const SAVE_WITHIN_MS = 1500

export interface ErrorHandlersOptions {
  app: ShellApp
  failures: FailureEvents
  /** Brings to the disk what the user would miss. */
  save(): Promise<unknown>
}

/** An exception that nothing caught ends the application; a forgotten rejection does not. */
export function installErrorHandlers({ app, failures, save }: ErrorHandlersOptions): void {
  failures.on('uncaughtException', async (error) => {
    console.error('[crash] uncaught exception:', error)
    try {
      await raceWithTimeout(save(), SAVE_WITHIN_MS, undefined)
    } finally {
      app.exit(1)
    }
  })
  failures.on('unhandledRejection', (reason) => {
    console.error('[crash] unhandled rejection:', reason)
  })
  // Whoever reads the log may go away, such as a terminal that is closed. The next line then fails.
  for (const output of [failures.stdout, failures.stderr]) output.on('error', () => {})
}
