// Starts the whole application as users have it, on a data folder of its own, with stand-ins for all that is outside.
import { spawn } from 'node:child_process'
import { chmodSync, existsSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import type { Page } from 'playwright'
import type { Bridges } from '../src/bridge/bridge.ts'
import { findBrowser } from '../src/platform/chromium/programs.ts'
import type { AgentEvent, AgentEventEnvelope } from '../src/shared/agent-events.ts'
import type { ReviewEvent } from '../src/shared/reviews.ts'
import { startModel } from '../stand-ins/model/model.ts'
import { openedPage } from './opened-page.ts'

const APPLICATION = join(import.meta.dirname, '../dist/main/chromium.js')

export interface LaunchOptions {
  /** Continues the data of an earlier launch; a new folder when left out. */
  dataFolder?: string
  /** Stays at the first-run checklist. */
  firstRun?: boolean
  env?: Record<string, string>
}

/** Only what a program needs to run at all: nothing of whoever runs the tests. */
function scrubbedEnvironment(home: string): Record<string, string> {
  const kept = ['PATH', 'LANG', 'TMPDIR'].flatMap((name) => {
    const value = process.env[name]
    return value === undefined ? [] : [[name, value]]
  })
  return { ...Object.fromEntries(kept), HOME: home }
}

/** The installed browser, with a port by which the test drives the window. */
function drivenBrowser(home: string): string {
  const script = join(home, 'browser.sh')
  writeFileSync(script, `#!/bin/sh\nexec "${findBrowser()}" --remote-debugging-port=0 "$@"\n`)
  chmodSync(script, 0o755)
  return script
}

/** Everything that the runs of the window tell, in the order in which it arrives. */
async function recordEvents(page: Page) {
  type Event = AgentEvent | ReviewEvent
  const waiting = new Set<(event: Event) => void>()
  const events: Event[] = []

  await page.exposeFunction('recordAgentEvent', ({ event }: AgentEventEnvelope) => {
    events.push(event)
    for (const look of waiting) look(event)
  })
  const subscribe = () => {
    const { tesselyn, recordAgentEvent } = globalThis as unknown as Bridges & {
      recordAgentEvent(news: AgentEventEnvelope): void
    }
    tesselyn.onAgentEvent(recordAgentEvent)
  }
  page.on('domcontentloaded', () => page.evaluate(subscribe).catch(() => {}))
  await page.evaluate(subscribe)

  return Object.assign(events, {
    /** The first event that fits, also an earlier one. */
    until(fits: (event: Event) => boolean, withinMs = 20_000): Promise<Event> {
      const earlier = events.find(fits)
      if (earlier) return Promise.resolve(earlier)
      return new Promise((resolve, reject) => {
        const look = (event: Event) => {
          if (!fits(event)) return
          clearTimeout(timer)
          waiting.delete(look)
          resolve(event)
        }
        const timer = setTimeout(() => {
          waiting.delete(look)
          reject(new Error(`No such event within ${withinMs} ms. There were: ${JSON.stringify(events, null, 1)}`))
        }, withinMs)
        waiting.add(look)
      })
    },
  })
}

/** Past the first-run checklist and the screen after it. */
async function skipFirstSteps(page: Page) {
  const wasNew = await page.evaluate(() => {
    const isNew = localStorage.getItem('tesselyn.hasOnboarded') !== 'true'
    localStorage.setItem('tesselyn.hasOnboarded', 'true')
    localStorage.setItem('tesselyn.welcomeSetupSeen', 'true')
    return isNew
  })
  if (wasNew) await page.reload()
}

export async function launchOrvane({ dataFolder, firstRun = false, env = {} }: LaunchOptions = {}) {
  if (!existsSync(APPLICATION)) throw new Error('The application is not built yet: npm run build')
  const home = mkdtempSync(join(tmpdir(), 'orvane-e2e-'))
  const data = dataFolder ?? join(home, 'data')
  const model = await startModel()

  mkdirSync(data, { recursive: true })
  if (!firstRun) writeFileSync(join(data, 'onboarding-complete.flag'), String(Date.now()))
  // Found before any settings file of the developer's.
  writeFileSync(join(home, '.env'), '')

  const app = spawn(process.execPath, [APPLICATION, `--user-data-dir=${data}`, '--off-screen'], {
    cwd: home,
    stdio: ['ignore', 'pipe', 'pipe'],
    env: {
      ...scrubbedEnvironment(home),
      TESSELYN_BROWSER: drivenBrowser(home),
      TESSELYN_SKIP_SYSTEM_BROWSER: '1',
      ANTHROPIC_BASE_URL: model.url,
      ANTHROPIC_AUTH_TOKEN: 'stand-in',
      ...env,
    },
  })
  const log: string[] = []
  for (const stream of [app.stdout, app.stderr]) createInterface(stream).on('line', (line) => log.push(line))

  const ended = new Promise<number | null>((resolve) => app.once('exit', resolve))
  const stop = (signal: NodeJS.Signals) => {
    app.kill(signal)
    return ended
  }
  const endWithTest = () => app.kill('SIGKILL')
  process.once('exit', endWithTest)
  ended.then(() => {
    process.off('exit', endWithTest)
    model.stop()
  })

  const page = await Promise.race([
    openedPage(join(data, 'browser')),
    ended.then((code): never => {
      throw new Error(`Orvane ended with ${code} before its window opened:\n${log.join('\n')}`)
    }),
  ])
  if (!firstRun) await skipFirstSteps(page)

  return {
    /** Playwright's page of the window. */
    page,
    /** Calls a member of `window.tesselyn`, such as "connect" or "projects.list". */
    bridge: (member: string, ...args: unknown[]): Promise<unknown> =>
      page.evaluate(
        ([member, args]) => {
          const { tesselyn } = globalThis as unknown as { tesselyn: unknown }
          const path = member.split('.')
          const call = path.reduce((object, name) => (object as Record<string, unknown>)[name], tesselyn)
          return (call as (...args: unknown[]) => unknown)(...args)
        },
        [member, args] as const,
      ),
    events: await recordEvents(page),
    model,
    dataFolder: data,
    /** What the application has printed, line by line. */
    log,
    /** Ends the application in its own order; gives its exit code. */
    quit: () => stop('SIGTERM'),
    /** Ends it like a crash. */
    kill: () => stop('SIGKILL'),
  }
}

export type Orvane = Awaited<ReturnType<typeof launchOrvane>>
