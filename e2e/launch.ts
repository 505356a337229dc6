// Starts the whole application as users have it, on a data folder of its own, with stand-ins for all that is outside.
import { join } from 'node:path'
import type { Page } from 'playwright'
import type { Bridges } from '../src/bridge/bridge.ts'
import type { AgentEvent, AgentEventEnvelope } from '../src/shared/agent-events.ts'
import type { ReviewEvent } from '../src/shared/reviews.ts'
import { startModel } from '../stand-ins/model/model.ts'
import { startStudio } from '../stand-ins/studio/start-studio.ts'
import { startApplication } from './application.ts'
import { openedPage } from './opened-page.ts'

export interface LaunchOptions {
  /** Continues the data of an earlier launch; a new folder when left out. */
  dataFolder?: string
  /** Stays at the first-run checklist. */
  firstRun?: boolean
  env?: Record<string, string>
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
    until(fits: (event: Event) => boolean, withinMs = 60_000): Promise<Event> {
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
const skipFirstSteps = (page: Page) =>
  page.evaluate(() => {
    localStorage.setItem('tesselyn.hasOnboarded', 'true')
    localStorage.setItem('tesselyn.welcomeSetupSeen', 'true')
  })

export async function launchOrvane({ dataFolder, firstRun = false, env = {} }: LaunchOptions = {}) {
  const [model, studio] = await Promise.all([startModel(), startStudio()])
  const app = startApplication({
    dataFolder,
    isOnboarded: !firstRun,
    env: {
      ANTHROPIC_BASE_URL: model.url,
      ANTHROPIC_AUTH_TOKEN: 'stand-in',
      TESSELYN_STUDIOMCP_PATH: studio.program,
      TESSELYN_LUAU_LSP_DIR: join(import.meta.dirname, '../stand-ins/luau-lsp'),
      ...env,
    },
  })
  app.ended.then(() => Promise.all([model.stop(), studio.close()]))

  const page = await Promise.race([
    openedPage(join(app.dataFolder, 'browser')),
    app.ended.then((code): never => {
      throw new Error(`Orvane ended with ${code} before its window opened:\n${app.log.join('\n')}`)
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
    studio,
    dataFolder: app.dataFolder,
    /** What the application has printed, line by line. */
    log: app.log,
    /** Ends the application in its own order; gives its exit code. */
    quit: () => app.end('SIGTERM'),
    /** Ends it like a crash. */
    kill: () => app.end('SIGKILL'),
  }
}

export type Orvane = Awaited<ReturnType<typeof launchOrvane>>
