// The page alone: how soon it shows something useful, and whether it stays smooth with long chats.
import { mkdtempSync, readFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { chromium, type Page } from 'playwright'
import { build, type InlineConfig, preview } from 'vite'
import { findBrowser } from '../src/platform/chromium/programs.ts'
import { compare, median } from './compare.ts'

const SMOOTH_MS = 50

/**
 * Receives both builds below, each in a folder of its own.
 */
const built = mkdtempSync(join(tmpdir(), 'orvane-bench-'))
/**
 * Keeps the project's own Vite configuration out of these two builds.
 */
const quiet: InlineConfig = { configFile: false, logLevel: 'error' }
/**
 * The yardstick for the first picture: a small page with React, built for a fixed browser version.
 */
const emptyPage: InlineConfig = {
  ...quiet,
  root: join(import.meta.dirname, 'page'),
  plugins: [react()],
  build: { outDir: join(built, 'empty'), target: 'chrome130' },
}
// Both have to be complete before anything is served or opened. The application becomes one plain
// script, which can be put into a page before the page's own code. NODE_ENV is filled in because a
// library build leaves it as it is, and a browser has no process.
await Promise.all([
  build(emptyPage),
  build({
    ...quiet,
    define: { 'process.env.NODE_ENV': '"production"' },
    build: {
      outDir: join(built, 'application'),
      lib: { entry: 'bench/page/application.ts', formats: ['iife'], name: 'orvane', fileName: () => 'application.js' },
    },
  }),
])

/**
 * Port 0 lets the system choose a free one, so the address is read from the running server
 * afterwards.
 */
const serve = (config: InlineConfig) => preview({ ...config, preview: { host: '127.0.0.1', port: 0 } })
/**
 * The first call leaves the configuration file on, so it serves what the project's own build has
 * left. That build has to be there already.
 */
const servers = await Promise.all([serve({ logLevel: 'error' }), serve(emptyPage)])
/**
 * Promise.all keeps the order of its list, so the first address is that of the application's page.
 */
const [ours = '', empty = ''] = servers.map(({ resolvedUrls }) => resolvedUrls?.local[0])

const browser = await chromium.launch({ executablePath: findBrowser() })

/** A page with an application behind it that answers at once. */
async function openPage(address: string): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  page.on('pageerror', (error) => console.error(error))
  // An init script runs before the scripts of the page, so the page finds its bridge, and this
  // benchmark its helpers, from the beginning.
  await page.addInitScript(readFileSync(join(built, 'application/application.js'), 'utf8'))
  await page.goto(address)
  return page
}

/**
 * The clock of a page starts with its navigation, so the time that shown returns is already the
 * time since the start. Each sample has a new page, whose context shares no cache with the one
 * before.
 */
async function firstPicture(address: string): Promise<number> {
  const page = await openPage(address)
  const time = await page.evaluate<number>("shown(() => document.querySelector('textarea')?.checkVisibility())")
  await page.close()
  return time
}

await compare(
  'First useful picture',
  { rounds: 7, aim: 3 },
  () => firstPicture(ours),
  () => firstPicture(empty),
)

const tell = (name: string, ms: number) => console.log(`${name}: ${ms.toFixed(0)} ms`)
const tellLongest = (name: string, frames: number[]) =>
  console.log(`${name}: the longest frame takes ${Math.max(...frames).toFixed(0)} ms (aim: at most ${SMOOTH_MS})`)

/**
 * All that follows happens in this one page, so the order counts: a chat that has been opened once
 * is no longer new.
 */
const page = await openPage(ours)
await page.getByRole('button', { name: 'door', exact: true }).waitFor()

/** From the press until the other chat is on screen. */
const open = (name: string) =>
  page.evaluate<{ ms: number; frames: number[] }>(`(async () => {
    const row = Array.from(document.querySelectorAll('button')).find((one) => one.textContent === '${name}')
    const isShown = () => Array.from(document.querySelectorAll('[role=log]')).some(
      (log) => log.checkVisibility() && log.textContent.includes('Look at the ${name}'))
    const start = performance.now()
    let end
    const frames = await framesDuring(async () => {
      row.click()
      end = await shown(isShown)
    })
    return { ms: end - start, frames }
  })()`)

/**
 * Opens the chats one by one. The times become one median, while the frames of all of them stay
 * together for the search for the longest.
 */
async function openAll(names: string[]) {
  const opened: Awaited<ReturnType<typeof open>>[] = []
  for (const name of names) {
    opened.push(await open(name))
    // Until its earlier rows are there, too.
    await page.waitForTimeout(1500)
  }
  return { ms: median(opened.map(({ ms }) => ms)), frames: opened.flatMap(({ frames }) => frames) }
}
tell('Opening a chat of 2,000 rows', (await openAll(['door', 'lobby', 'shop'])).ms)
/**
 * Each step leads to another chat than the one on screen, as the first pass ended with the shop.
 * All three have been opened by now.
 */
const again = await openAll(['door', 'lobby', 'shop', 'door', 'lobby', 'shop'])
tell('Going back to a chat of 2,000 rows', again.ms)
tellLongest('Going back and forth between them', again.frames)

/**
 * The browser's own counters are reached over its debugging protocol, and they have to be enabled
 * before they can be read.
 */
const system = await page.context().newCDPSession(page)
await system.send('Performance.enable')
async function metric(wanted: string): Promise<number> {
  const { metrics } = await system.send('Performance.getMetrics')
  return metrics.find(({ name }) => name === wanted)?.value ?? Number.NaN
}
/**
 * The browser counts this in seconds since the page began, so only the difference between two
 * readings says anything.
 */
const workedMs = async () => (await metric('TaskDuration')) * 1000
/**
 * Collects garbage first, so that two readings can be subtracted.
 */
async function heldMb(): Promise<number> {
  await system.send('HeapProfiler.collectGarbage')
  return (await metric('JSHeapUsedSize')) / 1e6
}

/**
 * The keys go to whatever has the focus, so opening a chat has to leave it in the message field.
 * The second at the end keeps the start of the run out of the measurement.
 */
async function startRunIn(name: string) {
  await open(name)
  await page.keyboard.type('Go on')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Stop' }).waitFor()
  await page.waitForTimeout(1000)
}

/** An answer in this chat, written in 200 pieces a second for five seconds. */
async function answerIn(name: string) {
  await startRunIn(name)
  const before = await workedMs()
  const frames = await page.evaluate<number[]>('framesDuring(() => write(1000, 5000))')
  // Spreads the work over the frames: 1,500 ms in 300 frames are 5 ms each. This shows a
  // difference between chats even where both keep up with the screen.
  return { frames, work: ((await workedMs()) - before) / frames.length }
}
/**
 * Read before the long chat opens, so the shorter ones opened so far are taken off the result.
 */
const heldBefore = await heldMb()
tell('Opening a chat of 10,000 rows', (await open('long story')).ms)
// Every other one of the 10,000 rows has this text, and nth counts from 0, so this is the last of
// 5,000. Once it is there the chat is complete. Attached is enough, since most rows are outside
// the view.
await page.getByText('Look at the long story').nth(4999).waitFor({ state: 'attached' })
console.log(`It holds ${((await heldMb()) - heldBefore).toFixed(0)} MB`)
/**
 * The same stream into a chat of ten rows tells what a frame costs without a long history.
 */
const short = await answerIn('short story')
const long = await answerIn('long story')
tellLongest('An answer streams into a chat of 10,000 rows', long.frames)
const works = [long, short].map(({ work }) => `${work.toFixed(1)} ms`)
console.log(`A frame of it takes ${works[0]} of work, and ${works[1]} in a chat of 10 rows`)

// The run belongs to the lobby, but the door is on screen while it writes.
await startRunIn('lobby')
await open('door')
/**
 * Not awaited yet, so that the typing falls into it. The sentence has 57 characters at 40 ms each,
 * about 2.3 of the 3 seconds.
 */
const streaming = page.evaluate<number[]>('framesDuring(() => write(600, 3000))')
await page.keyboard.type('Make the lobby brighter, and let the door open by itself.', { delay: 40 })
tellLongest('Typing while another chat streams', await streaming)

await Promise.all([browser.close(), ...servers.map((server) => server.close())])
