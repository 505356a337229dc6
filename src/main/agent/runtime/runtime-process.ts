import { type ChildProcess, spawn } from 'node:child_process'
import type { SpawnedProcess, SpawnOptions } from '@anthropic-ai/claude-agent-sdk'
import { cutTail } from '../../../shared/text.ts'

const STDERR_MAX_CHARS = 2000

/** Nothing is ever written to the watcher, so its read returns only when this process is gone. */
const WATCHER = 'read -r _; kill -KILL "$1"'

/** Kills the child when this process ends in any way, a crash included. */
function endWithThisProcess(child: ChildProcess) {
  // There Node puts every child that is not detached into a job object, which Windows ends with this process.
  if (process.platform === 'win32' || child.pid === undefined) return
  const watcher = spawn('/bin/sh', ['-c', WATCHER, 'orvane-watcher', String(child.pid)], {
    stdio: ['pipe', 'ignore', 'ignore'],
    env: {},
  })
  watcher.on('error', (cause) => console.warn('[agent] runtime watcher not started', { cause }))
  // The child's process id may be given to another program from now on.
  child.once('exit', () => watcher.kill('SIGKILL'))
}

/** Starts the agent runtime's program. Left behind by a crash, it would go on asking the paid model. */
export function spawnRuntime({ command, args, cwd, env, signal }: SpawnOptions): SpawnedProcess {
  const child = spawn(command, args, { cwd, env, signal, windowsHide: true })
  endWithThisProcess(child)

  let stderr = ''
  child.stderr.setEncoding('utf8').on('data', (text: string) => {
    stderr = cutTail(stderr + text, STDERR_MAX_CHARS)
  })
  child.once('close', (code) => {
    // A stopped query also exits with code 1.
    if (code && stderr.trim()) console.warn('[agent] runtime exited', { code, stderr })
  })
  return child
}
