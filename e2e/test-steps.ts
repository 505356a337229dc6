import type { Page } from 'playwright'
import { onTestFinished } from 'vitest'
import { DEFAULT_PICKER_MODEL } from '../src/shared/models.ts'
import type { Studio } from '../stand-ins/studio/start-studio.ts'
import { type LaunchOptions, launchOrvane, type Orvane } from './launch.ts'

/** The application ends with the test at the latest. */
export async function launchForTest(options?: LaunchOptions) {
  const orvane = await launchOrvane(options)
  onTestFinished(() => void orvane.kill())
  return orvane
}

/** Starts a run that may change the place without asking. `next` waits for an event of this run. */
export async function startRun({ bridge, events }: Orvane, chatId?: string) {
  await bridge('connect')
  const earlier = new Set<unknown>(events)
  await bridge('run', 'Build a door', DEFAULT_PICKER_MODEL, 'agent', undefined, chatId, undefined, true)
  return { next: (...types: string[]) => events.until((event) => !earlier.has(event) && types.includes(event.type)) }
}

/** Returns how the run ended: "done", "error" or "stopped". */
export async function runToEnd(orvane: Orvane, chatId?: string) {
  const run = await startRun(orvane, chatId)
  return (await run.next('done', 'error', 'stopped')).type
}

/** Whether a game runs in the first place. */
export const isPlaying = (studio: Studio) => studio.run('return 1', 'Server').then(Boolean, () => false)

export const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

/** Types a message into the composer and waits until its run is done. */
export async function say({ page, bridge, events }: Orvane, text: string) {
  await bridge('connect')
  const earlier = new Set<unknown>(events)
  const composer = page.getByRole('textbox', { name: 'Message' })
  await composer.fill(text)
  await composer.press('Enter')
  await events.until((event) => !earlier.has(event) && event.type === 'done')
}
