/**
 * A long history under a busy run: 2,000 chats, 100 MB, a message every 50 ms. Prints how long the caller of an
 * append waits and how long the main process answers nobody else.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { performance } from 'node:perf_hooks'
import { setTimeout as pause } from 'node:timers/promises'
import { createChatStore } from '../src/main/chats/chat-store.ts'

/**
 * These make 1,999 × 50 + 2,500 = 102,450 messages of 900 characters, about 92 MB of text. The
 * fields around them bring the file near 100 MB.
 */
const CHATS = 2000
const MESSAGES = 50
const MESSAGE_CHARS = 900
const APPENDS = 100

/**
 * The sentence has 47 characters, so twenty of them make 940, enough to cut 900 from.
 */
const text = 'The door opens when a player steps on the mat. '.repeat(20).slice(0, MESSAGE_CHARS)
const chats = Array.from({ length: CHATS }, (_, chat) => ({
  id: `chat-${chat}`,
  projectId: 'project',
  projectName: 'Doors',
  title: `Door ${chat}`,
  createdAt: chat,
  updatedAt: chat,
  // The chat of the busy run is a long one.
  messages: Array.from({ length: chat === 0 ? MESSAGES * 50 : MESSAGES }, (_, message) => ({
    id: `message-${chat}-${message}`,
    role: 'assistant',
    text,
    createdAt: message,
  })),
}))

/** The longest time in which a timer of 1 ms did not get its turn. */
function watchPauses() {
  // The timer can only fire when the event loop is free. If something blocks it for 80 ms, two
  // ticks lie at least 80 ms apart, and that gap is kept as the longest.
  let longest = 0
  let last = performance.now()
  const timer = setInterval(() => {
    const time = performance.now()
    longest = Math.max(longest, time - last)
    last = time
  }, 1)
  // The caller gets a function that ends the watch and returns its result. It has to be called, or
  // the timer would keep the process alive.
  return () => {
    clearInterval(timer)
    return longest
  }
}

const show = (label: string, ms: number) => console.log(`${label.padEnd(34)} ${ms.toFixed(1).padStart(7)} ms`)

const dataFolder = await mkdtemp(join(tmpdir(), 'orvane-bench-'))
try {
  // Written as a file by hand, since building up 100 MB through the store would take a message at
  // a time.
  const file = JSON.stringify({ version: 1, chats })
  console.log(`${CHATS} chats, ${(file.length / 1e6).toFixed(0)} MB`)
  await writeFile(join(dataFolder, 'chat-history.json'), file)
  // A first store opens this file, changes one title and flushes. The store measured below is a
  // new one on the same folder, so it begins with nothing in memory and finds what the first has
  // left.
  const earlier = createChatStore({ dataFolder })
  await earlier.rename('chat-0', 'The busy one')
  await earlier.flush()

  const store = createChatStore({ dataFolder })
  // Started before the read, so that the time the read blocks falls between two ticks.
  const longestPauseReading = watchPauses()
  const reading = performance.now()
  await store.list()
  show('reading, once', performance.now() - reading)
  show('reading: longest pause', longestPauseReading())

  // The same hundred appends twice, on one store. What only the first write after reading costs
  // shows in the first round and not in the second.
  for (const round of ['first write', 'later writes']) {
    const waits: number[] = []
    const longestPause = watchPauses()
    const busy = process.cpuUsage()
    for (let append = 0; append < APPENDS; append++) {
      const start = performance.now()
      await store.appendMessage({ chatId: 'chat-0', role: 'tool-result', text })
      // Taken before the pause, so the 50 ms between two messages are not part of the wait.
      waits.push(performance.now() - start)
      await pause(50)
    }
    // With the earlier reading as its argument, cpuUsage returns the difference, in microseconds.
    // Hence the division by 1,000 below.
    const { user, system } = process.cpuUsage(busy)
    show(`${round}: caller's longest wait`, Math.max(...waits))
    show(`${round}: longest pause`, longestPause())
    show(`${round}: processor time`, (user + system) / 1000)
  }
  const flushing = performance.now()
  // Waits for what the appends above have left to write, as the application would have to before
  // it ends.
  await store.flush()
  show('flush at quit', performance.now() - flushing)
  console.log(`memory: ${(process.memoryUsage().rss / 1e6).toFixed(0)} MB`)
} finally {
  await rm(dataFolder, { recursive: true })
}
