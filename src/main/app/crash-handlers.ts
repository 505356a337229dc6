import type { ShellApp } from '../../platform/shell.ts'

/** Node's own events for failures that nothing caught. */
export type FailureEvents = Pick<NodeJS.Process, 'on'>

/** An exception that nothing caught ends the application; a forgotten rejection does not. */
export function installErrorHandlers(app: ShellApp, failures: FailureEvents): void {
  failures.on('uncaughtException', (error) => {
    console.error('[crash] uncaught exception:', error)
    app.exit(1)
  })
  failures.on('unhandledRejection', (reason) => {
    console.error('[crash] unhandled rejection:', reason)
  })
}
