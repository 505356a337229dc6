import { spawn } from 'node:child_process'
import { chmodSync, existsSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { findBrowser } from '../src/platform/chromium/programs.ts'
import buildApplication from './build.ts'

const APPLICATION = join(import.meta.dirname, '../dist/main/chromium.js')

/** Only what a program needs to run at all: nothing of whoever runs the tests. */
function scrubbedEnvironment(home: string): Record<string, string> {
  const kept = ['PATH', 'LANG', 'TMPDIR'].flatMap((name) => {
    const value = process.env[name]
    return value === undefined ? [] : [[name, value]]
  })
  return { ...Object.fromEntries(kept), HOME: home }
}

/** The installed browser, with a port by which the test drives the window. */
export function drivenBrowser(home: string): string {
  const script = join(home, 'browser.sh')
  writeFileSync(script, `#!/bin/sh\nexec "${findBrowser()}" --remote-debugging-port=0 "$@"\n`)
  chmodSync(script, 0o755)
  return script
}

export interface ApplicationOptions {
  dataFolder?: string
  /** The first steps were taken in an earlier session. */
  isOnboarded?: boolean
  args?: string[]
  env?: Record<string, string>
}

/** The built application as a process of its own, off screen, with a home folder that nobody else uses. */
export function startApplication({ dataFolder, isOnboarded = true, args = [], env = {} }: ApplicationOptions = {}) {
  if (!existsSync(APPLICATION)) buildApplication()
  const home = mkdtempSync(join(tmpdir(), 'orvane-e2e-'))
  const data = dataFolder ?? join(home, 'data')
  if (isOnboarded) {
    mkdirSync(data, { recursive: true })
    writeFileSync(join(data, 'onboarding-complete.flag'), String(Date.now()))
  }
  // Found before any settings file of the developer's.
  writeFileSync(join(home, '.env'), '')

  const app = spawn(process.execPath, [APPLICATION, `--user-data-dir=${data}`, '--off-screen', ...args], {
    cwd: home,
    stdio: ['ignore', 'pipe', 'pipe'],
    env: {
      ...scrubbedEnvironment(home),
      TESSELYN_BROWSER: drivenBrowser(home),
      TESSELYN_SKIP_SYSTEM_BROWSER: '1',
      ...env,
    },
  })
  const log: string[] = []
  for (const stream of [app.stdout, app.stderr]) createInterface(stream).on('line', (line) => log.push(line))

  const endWithTest = () => app.kill('SIGKILL')
  process.once('exit', endWithTest)
  const ended = new Promise<number | null>((resolve) => {
    // By then it has also said all that it had to say.
    app.once('close', (code) => {
      process.off('exit', endWithTest)
      resolve(code)
    })
  })

  return {
    dataFolder: data,
    /** What it has printed, line by line. */
    log,
    /** Settles with the exit code. */
    ended,
    end(signal: NodeJS.Signals) {
      app.kill(signal)
      return ended
    },
  }
}
