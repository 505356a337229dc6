import { spawn } from 'node:child_process'
import type { SpawnedProcess, SpawnOptions } from '@anthropic-ai/claude-agent-sdk'
import { cutTail } from '../../../shared/text.ts'
import { endWithThisProcess } from '../../end-with-process.ts'

const STDERR_MAX_CHARS = 2000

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
