/**
 * A long chat in the window: how long it takes to open, what it weighs, and how long its end takes to show one more
 * step or word of a running turn.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import react from '@vitejs/plugin-react'
import { launch } from 'puppeteer-core'
import { build, preview } from 'vite'
import { findBrowser } from '../src/platform/chromium/programs.ts'

const outDir = await mkdtemp(join(tmpdir(), 'orvane-bench-'))
const settings = { configFile: false, root: 'src/ui', logLevel: 'error' } as const
await build({ ...settings, plugins: [react()], build: { outDir, rolldownOptions: { input: 'src/ui/bench.html' } } })
const server = await preview({ ...settings, build: { outDir }, preview: { host: '127.0.0.1', port: 0 } })
const sandbox = process.getuid?.() === 0 ? ['--no-sandbox'] : []
const browser = await launch({ executablePath: findBrowser(), args: [...sandbox, '--js-flags=--expose-gc'] })
const page = await browser.newPage()
await page.goto(new URL('bench.html', server.resolvedUrls?.local[0]).href)

type Measure = 'open' | 'complete' | 'close' | 'step' | 'word'
const measure = (what: Measure, rows = 0) => page.evaluate(`measures.${what}(${rows})`) as Promise<number>
const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN
const repeat = async (times: number, what: Measure) => {
  const taken: number[] = []
  for (let i = 0; i < times; i += 1) taken.push(await measure(what))
  return `${median(taken).toFixed(1)} ms (slowest ${Math.max(...taken).toFixed(1)} ms)`
}

for (const rows of [1000, 10_000]) {
  await measure('open', 100)
  await measure('close')
  const opened = await measure('open', rows)
  const stoodStill = await measure('complete')
  await page.evaluate('gc()')
  const { Nodes = 0, JSHeapUsedSize = 0 } = await page.metrics()
  console.log(`A chat of ${rows} rows opens in ${opened.toFixed(0)} ms`)
  console.log(`  the window never stands still for more than ${stoodStill.toFixed(0)} ms until all of it is drawn`)
  console.log(`  drawn, it weighs ${(JSHeapUsedSize / 1e6).toFixed(0)} MB in ${Nodes} nodes`)
  console.log(`  one more step at its end: ${await repeat(40, 'step')}`)
  console.log(`  one more word at its end: ${await repeat(100, 'word')}`)
  await measure('close')
}

await browser.close()
await server.close()
await rm(outDir, { recursive: true })
