import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMemoryShell, type MemoryShell } from '../../platform/memory/shell.ts'
import type { AgentSnapshot } from '../../shared/studio.ts'
import { createStudioWatch, type StudioWatch } from './studio-watch.ts'

let shell: MemoryShell
let watch: StudioWatch
let snapshot: Partial<AgentSnapshot>
let asked: number
let stops: number
let hasRuns: boolean

const openPage = () => {
  const window = shell.desktop.openWindow()
  const heard: unknown[] = []
  window.page.bridges.tesselyn.onSnapshot(({ place }) => heard.push(place))
  watch.setPage(window.page)
  return { window, heard }
}
const pass = (polls: number) => vi.advanceTimersByTimeAsync(polls * 4000)

beforeEach(() => {
  vi.useFakeTimers()
  shell = createMemoryShell()
  snapshot = { connected: true, place: 'Obby' }
  asked = 0
  stops = 0
  hasRuns = false
  const refresh = async () => {
    asked += 1
    return { ...snapshot } as AgentSnapshot
  }
  watch = createStudioWatch({
    shell,
    link: { refresh, recoverAfterWake: refresh },
    hasRuns: () => hasRuns,
    stopRuns: () => {
      stops += 1
    },
  })
  watch.startPolling()
})
afterEach(() => {
  watch.stop()
  vi.useRealTimers()
})

test('a page gets only the changes that are new to it', async () => {
  await pass(5)
  expect(asked).toBe(0)
  const first = openPage()
  first.window.focus()
  await pass(2)
  snapshot.place = 'Lobby'
  await pass(2)
  expect(first.heard).toEqual(['Obby', 'Lobby'])
  const second = openPage()
  second.window.focus()
  await pass(1)
  expect([first.heard.length, second.heard]).toEqual([2, ['Lobby']])
})

test('a page that connects again, as after a reload, gets the next snapshot even if it is unchanged', async () => {
  const { window, heard } = openPage()
  window.focus()
  await pass(2)
  watch.setPage(window.page)
  await pass(2)
  expect(heard).toEqual(['Obby', 'Obby'])
})

test('Studio is asked less often while the window is hidden, unless a run works', async () => {
  const { window } = openPage()
  await pass(24)
  expect(asked).toBe(3)
  window.show()
  await pass(24)
  expect(asked).toBe(3 + 8)
  window.minimize()
  hasRuns = true
  await pass(24)
  expect(asked).toBe(3 + 8 + 24)
})

test('runs wait three minutes for a Studio that is away', async () => {
  openPage().window.focus()
  snapshot = { connected: false }
  await pass(45)
  expect(stops).toBe(0)
  await pass(1)
  expect(stops).toBe(1)
})

test('after a sleep Studio is looked for at once', async () => {
  const { heard } = openPage()
  shell.desktop.wake()
  await pass(1)
  expect(heard).toEqual(['Obby'])
})
