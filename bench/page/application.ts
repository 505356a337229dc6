// Stands for the application behind the page while it is measured, and keeps the time.
import type { ChatRecord } from '../../src/shared/chats.ts'
import { createTestBridge } from '../../src/ui/testing/bridge-fixture.ts'

const chat = (title: string, rows: number): ChatRecord => ({
  id: title,
  title,
  projectId: 'shop',
  projectName: 'Shop',
  createdAt: 0,
  updatedAt: 0,
  messages: Array.from({ length: rows }, (_, row) => ({
    id: `${title}-${row}`,
    role: row % 2 ? 'assistant' : 'user',
    text: row % 2 ? `The ${title} opens faster now: **ShopDoor** waits for nobody any more.` : `Look at the ${title}`,
    createdAt: row,
  })),
})

const app = createTestBridge({
  chats: [
    ...['door', 'lobby', 'shop'].map((title) => chat(title, 2000)),
    chat('short story', 10),
    chat('long story', 10_000),
  ],
  projects: [{ id: 'shop', name: 'Shop', places: [], createdAt: 0, updatedAt: 1 }],
})

const frame = () => new Promise((done) => requestAnimationFrame(done))

/** Settles with the time at which this was on screen. */
async function shown(fits: () => unknown): Promise<number> {
  while (!fits()) await frame()
  await frame()
  await frame()
  return performance.now()
}

/** How long each frame took while something went on. */
async function framesDuring(work: () => Promise<unknown>): Promise<number[]> {
  let isOver = false
  const end = () => {
    isOver = true
  }
  work().then(end, end)
  const frames: number[] = []
  for (let last = performance.now(); !isOver; ) {
    await frame()
    const now = performance.now()
    frames.push(now - last)
    last = now
  }
  return frames
}

const WORDS = [
  'The',
  'door',
  'waits',
  'for',
  '`Touched`',
  'and',
  'opens',
  'at',
  '**once**.',
  'Then:\n\n- it',
  'closes\n\n',
]

/** The running agent writes so many pieces, evenly over this time, however busy the page is. */
async function write(pieces: number, ms: number): Promise<void> {
  const start = performance.now()
  for (let written = 0; written < pieces; ) {
    const due = Math.min(pieces, Math.ceil(((performance.now() - start) / ms) * pieces))
    for (; written < due; written += 1) {
      app.run().send({ type: 'text-delta', text: `${WORDS[written % WORDS.length]} ` })
    }
    await new Promise((done) => setTimeout(done))
  }
}

Object.assign(globalThis, { tesselyn: app.tesselyn, app, shown, framesDuring, write })
