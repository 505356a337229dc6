// Stands for the application behind the page while it is measured, and keeps the time.
import type { ChatRecord } from '../../src/shared/chats.ts'
import { createTestBridge } from '../../src/ui/testing/test-bridge.ts'

const ROWS = 2000

const chat = (title: string): ChatRecord => ({
  id: title,
  title,
  projectId: 'shop',
  projectName: 'Shop',
  createdAt: 0,
  updatedAt: 0,
  messages: Array.from({ length: ROWS }, (_, row) => ({
    id: `${title}-${row}`,
    role: row % 2 ? 'assistant' : 'user',
    text: row % 2 ? `The ${title} opens faster now: **ShopDoor** waits for nobody any more.` : `Look at the ${title}`,
    createdAt: row,
  })),
})

const app = createTestBridge({
  chats: ['door', 'lobby', 'shop'].map(chat),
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

/** The longest time between two frames while something goes on. */
async function longestFrame(work: () => Promise<unknown>): Promise<number> {
  let isOver = false
  const end = () => {
    isOver = true
  }
  work().then(end, end)
  let last = performance.now()
  let longest = 0
  while (!isOver) {
    await frame()
    const now = performance.now()
    longest = Math.max(longest, now - last)
    last = now
  }
  return longest
}

Object.assign(globalThis, { tesselyn: app.tesselyn, app, shown, longestFrame })
