import { spawn } from 'node:child_process'
import { homedir } from 'node:os'
import type { SpawnedProcess, SpawnOptions } from '@anthropic-ai/claude-agent-sdk'
import { cutTail } from '../../../shared/text.ts'
import { raceWithTimeout } from '../../../shared/timing.ts'
import { endWithThisProcess } from '../../end-with-process.ts'
import { redactSecrets, scrubErrorText } from '../../stack/telemetry/redaction.ts'

const STDERR_MAX_CHARS = 2000
const LAST_WORDS = { maxLength: 1000, maxNewlines: 12 }
const CLOSE_WAIT_MS = 1000

/** The runtime's own notes for programs, such as that it does not know a provider's model. */
const NOTE = /^\[claude-code:.*\n?/gm

/** Tells the user where to read more. Scrubbing would take it for a path. */
const WEB_ADDRESS = /(https?:\/\/[^\s"'<>]+)/

/** What a program has written before it ended, as it may be shown: without secrets and paths. */
function lastWords(stderr: string, key = ''): string {
  const words = stderr.replace(NOTE, '').replaceAll(homedir(), '<home>')
  return (key ? words.replaceAll(key, '<secret>') : words)
    .split(WEB_ADDRESS)
    .map((part, i) => (i % 2 === 1 ? redactSecrets(part) : scrubErrorText(part, LAST_WORDS)))
    .join('')
    .trim()
}

/** The program of one query of the agent runtime. */
export function createRuntimeProcess() {
  let words = ''
  let closed: Promise<void> | undefined

  return {
    /** Starts the program. Left behind by a crash, it would go on asking the paid model. */
    spawn({ command, args, cwd, env, signal }: SpawnOptions): SpawnedProcess {
      const child = spawn(command, args, { cwd, env, signal, windowsHide: true })
      endWithThisProcess(child)

      let stderr = ''
      child.stderr.setEncoding('utf8').on('data', (text: string) => {
        stderr = cutTail(stderr + text, STDERR_MAX_CHARS)
      })
      child.once('exit', () => {
        closed = new Promise((done) => {
          child.once('close', (code) => {
            words = lastWords(stderr, env.ANTHROPIC_AUTH_TOKEN)
            // A stopped query also exits with code 1.
            if (code && words) console.warn('[agent] runtime exited', { code, words })
            done()
          })
        })
      })
      return child
    },

    /** What the program has said about its end; empty while it runs. */
    async lastWords(): Promise<string> {
      if (closed) await raceWithTimeout(closed, CLOSE_WAIT_MS, undefined)
      return words
    },
  }
}
