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

const built = mkdtempSync(join(tmpdir(), 'orvane-bench-'))
const quiet: InlineConfig = { configFile: false, logLevel: 'error' }
const emptyPage: InlineConfig = {
  ...quiet,
  root: join(import.meta.dirname, 'page'),
  plugins: [react()],
  build: { outDir: join(built, 'empty'), target: 'chrome130' },
}
await Promise.all([
  build(emptyPage),
  build({
    ...quiet,
    build: {
      outDir: join(built, 'application'),
      lib: { entry: 'bench/page/application.ts', formats: ['iife'], name: 'orvane', fileName: () => 'application.js' },
    },
  }),
])

async function serve(config: InlineConfig): Promise<string> {
  const server = await preview({ ...config, preview: { host: '127.0.0.1', port: 0 } })
  return server.resolvedUrls?.local[0] ?? ''
}
const [ours, empty] = await Promise.all([serve({ logLevel: 'error' }), serve(emptyPage)])

const browser = await chromium.launch({ executablePath: findBrowser() })

/** A page with an application behind it that answers at once. */
async function openPage(address: string): Promise<Page> {
  const page = await browser.newPage({ viewport: { width: 1280, height: 800 } })
  await page.addInitScript(readFileSync(join(built, 'application/application.js'), 'utf8'))
  await page.goto(address)
  return page
}

async function firstPicture(address: string): Promise<number> {
  const page = await openPage(address)
  const time = await page.evaluate<number>("shown(() => document.querySelector('textarea')?.checkVisibility())")
  await page.close()
  return time
}

await compare(
  'First useful picture',
  2,
  7,
  () => firstPicture(ours),
  () => firstPicture(empty),
)

const page = await openPage(ours)
const pressed = (name: string) =>
  `Array.from(document.querySelectorAll('button')).find((one) => one.textContent === '${name}').click()`
const isShown = (name: string) =>
  `[...document.querySelectorAll('[role=log]')].some((log) => log.checkVisibility() && log.textContent.includes('Look at the ${name}'))`

/** From the press until the other chat is on screen. */
const open = (name: string) =>
  page.evaluate<number>(`(async () => {
    const start = performance.now()
    ${pressed(name)}
    return (await shown(() => ${isShown(name)})) - start
  })()`)

await page.getByRole('button', { name: 'door', exact: true }).waitFor()
const tell = (name: string, ms: number, aim?: number) =>
  console.log(`${name}: ${ms.toFixed(0)} ms${aim ? ` (aim: at most ${aim})` : ''}`)
tell('Opening a chat of 2,000 rows', median([await open('door'), await open('lobby'), await open('shop')]))
const switches: number[] = []
for (const name of ['door', 'lobby', 'shop', 'door', 'lobby']) switches.push(await open(name))
tell('Going back to a chat of 2,000 rows', median(switches), SMOOTH_MS)

const system = await page.context().newCDPSession(page)
await system.send('Performance.enable')
async function metric(wanted: string): Promise<number> {
  const { metrics } = await system.send('Performance.getMetrics')
  return metrics.find(({ name }) => name === wanted)?.value ?? Number.NaN
}
const workedMs = async () => (await metric('TaskDuration')) * 1000
async function heldMb(): Promise<number> {
  await system.send('HeapProfiler.collectGarbage')
  return (await metric('JSHeapUsedSize')) / 1e6
}

/** An answer in this chat, written in 200 pieces a second for five seconds. */
async function answerIn(name: string) {
  await open(name)
  await page.keyboard.type('Go on')
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Stop' }).waitFor()
  await page.waitForTimeout(1000)
  const before = await workedMs()
  const frames = await page.evaluate<number[]>('framesDuring(() => write(1000, 5000))')
  return { longest: Math.max(...frames), work: ((await workedMs()) - before) / frames.length }
}
const heldBefore = await heldMb()
tell('Opening a chat of 10,000 rows', await open('long story'))
await page.getByText('Look at the long story').nth(4999).waitFor({ state: 'attached' })
console.log(`It holds ${((await heldMb()) - heldBefore).toFixed(0)} MB`)
const short = await answerIn('short story')
const long = await answerIn('long story')
tell('The longest frame while an answer streams into a chat of 10,000 rows', long.longest, SMOOTH_MS)
const works = [long, short].map(({ work }) => `${work.toFixed(1)} ms`)
console.log(`A frame of it takes ${works[0]} of work, and ${works[1]} in a chat of 10 rows`)

await browser.close()
