import { inspect } from 'node:util'
import type { ShellApp } from '../../platform/shell.ts'
import { raceWithTimeout } from '../../shared/timing.ts'
import type { Telemetry } from '../stack/telemetry/telemetry.ts'

/** Where Node reports failures that nothing caught. */
export type FailureEvents = Pick<NodeJS.Process, 'on' | 'stdout' | 'stderr'>

const DEFAULT_UNCAUGHT_FLUSH_MS = 1500

export interface ErrorHandlersOptions {
  app: ShellApp
  failures: FailureEvents
  telemetry: Pick<Telemetry, 'captureError' | 'shutdown'>
  /** Writes the user's data to the disk. */
  save(): Promise<unknown>
}

function errorLikeOf(thrown: unknown) {
  if (thrown instanceof Error)
    return { message: String(thrown.message), name: String(thrown.name), stack: thrown.stack }
  // Not every object can be turned into text by String().
  return { message: typeof thrown === 'string' ? thrown : inspect(thrown, { depth: -1 }), name: 'NonErrorThrown' }
}

/** Reports what nothing caught, and processes that died. Only an uncaught exception ends the application. */
export function installErrorHandlers({ app, failures, telemetry, save }: ErrorHandlersOptions): void {
  failures.on('uncaughtException', async (error) => {
    console.error('[crash] uncaught exception:', error)
    try {
      telemetry.captureError('uncaught_exception', errorLikeOf(error))
      await raceWithTimeout(Promise.allSettled([save(), telemetry.shutdown()]), DEFAULT_UNCAUGHT_FLUSH_MS, undefined)
    } finally {
      app.exit(1)
    }
  })
  failures.on('unhandledRejection', (reason) => {
    console.error('[crash] unhandled rejection:', reason)
    telemetry.captureError('unhandled_rejection', errorLikeOf(reason))
  })
  app.on('page-gone', (_page, { reason, exitCode }) =>
    telemetry.captureError('render_process_gone', { message: `render-process-gone: ${reason} (exitCode ${exitCode})` }),
  )
  app.on('child-gone', ({ type, reason, exitCode }) =>
    telemetry.captureError('child_process_gone', {
      message: `child-process-gone: ${type} ${reason} (exitCode ${exitCode})`,
    }),
  )
  // Writing a log line fails once the terminal is closed, and that must not count as a crash.
  for (const output of [failures.stdout, failures.stderr]) output.on('error', () => {})
}
