import { type ChildProcess, spawn } from 'node:child_process'

/** Nothing is ever written to the watcher, so its read returns only when this process is gone. */
const WATCHER = 'read -r _; kill -KILL "$1"'

/** Kills the child when this process ends in any way, a crash included. */
export function endWithThisProcess(child: ChildProcess): void {
  // There Node puts every child that is not detached into a job object, which Windows ends with this process.
  if (process.platform === 'win32' || child.pid === undefined) return
  const watcher = spawn('/bin/sh', ['-c', WATCHER, 'orvane-watcher', String(child.pid)], {
    stdio: ['pipe', 'ignore', 'ignore'],
    env: {},
  })
  watcher.on('error', (cause) => console.warn('[app] child process watcher not started', { cause }))
  // The child's process id may be given to another program from now on.
  child.once('exit', () => watcher.kill('SIGKILL'))
}
