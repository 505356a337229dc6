/*
 * Starts the whole application in memory while chosen files fail to open as busy, then looks at
 * the message boxes it shows. The fake clock drives both the hold and the application's waiting,
 * so a minute passes at once.
 */
import { readFile } from 'node:fs/promises'
import { basename } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { launchInMemory } from './launch-fixture.ts'

vi.mock(import('node:fs/promises'), { spy: true })

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** Another program has these files of the data folder open for so many seconds. */
async function holdFiles(seconds: Record<string, number>) {
  // The real function is fetched past the mock: once a hold is over, calling the mocked one here
  // would run this implementation again without end.
  const { readFile: reallyRead } = await vi.importActual<typeof import('node:fs/promises')>('node:fs/promises')
  const from = Date.now()
  vi.mocked(readFile).mockImplementation(async (path, options) => {
    // A file that is not in the record is held for 0 seconds and reads normally.
    const isHeld = Date.now() < from + 1000 * (seconds[basename(String(path))] ?? 0)
    if (isHeld) throw Object.assign(new Error('held'), { code: 'EBUSY' })
    return reallyRead(path, options)
  })
}

test('files that another program holds too long are told in one box, with the place where they are kept', async () => {
  await holdFiles({ 'chat-history.json': 90, 'memory-store.json': 90, 'projects.json': 5 })
  const { desktop, app, page } = await launchInMemory()
  let isListed = false
  const listed = page.tesselyn.listChatsByProject('unconnected').then(() => {
    isListed = true
  })
  await vi.advanceTimersByTimeAsync(50_000)
  // At 50 seconds the chats are still waited for. Ten more end the wait although the hold lasts
  // 90, and projects.json, free after 5, is not named.
  expect([isListed, desktop.boxes]).toEqual([false, []])

  await vi.advanceTimersByTimeAsync(10_000)
  await listed
  await vi.waitFor(() => expect(desktop.boxes).toMatchObject([{ window: desktop.window() }]))
  const { detail = '' } = desktop.boxes[0] ?? {}
  expect(detail).toContain('reading memory-store.json and chat-history.json.')
  expect(detail).toContain(app.folder('userData'))
  expect(detail).toMatch(/memory-store\.json\.unreadable-\d+ and chat-history\.json\.unreadable-\d+/)
})

test('a start in the background tells it when a window opens', async () => {
  await holdFiles({ 'memory-store.json': 90 })
  const { desktop } = await launchInMemory({ commandLine: ['orvane', '--orvane-mcp-headless'] })
  await vi.advanceTimersByTimeAsync(60_000)
  // Without a window the warning is kept back; launching again opens one.
  expect(desktop.boxes).toEqual([])
  desktop.launchAgain()
  await vi.waitFor(() => expect(desktop.boxes).toHaveLength(1))
})
