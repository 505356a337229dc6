/*
 * Launches the whole application in memory and checks its window from outside: where it opens,
 * what is saved of it, and how its page recovers from crashes and hangs. Saved states are put into
 * the data folder before the start and read back from the same file. The clock moves only when a
 * test advances it, so delays can be checked to the millisecond.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { MemoryShellOptions } from '../../platform/memory/shell.ts'
import { launchInMemory } from './launch-fixture.ts'

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
})

const BOUNDS = { x: 100, y: 50, width: 1000, height: 700 }

/** An application whose window was left like this. */
const relaunch = (saved: object | string, options?: MemoryShellOptions) =>
  launchInMemory(options, (userData) => {
    writeFileSync(join(userData, 'window-state.json'), typeof saved === 'string' ? saved : JSON.stringify(saved))
  })

const savedState = (shell: { app: { folder(name: 'userData'): string } }) =>
  JSON.parse(readFileSync(join(shell.app.folder('userData'), 'window-state.json'), 'utf8'))

/**
 * Its centre is 300 + 1320 / 2 = 960 and 90 + 860 / 2 = 520, the same point on which the smaller
 * first window lies: 660 + 600 / 2 and 180 + 680 / 2.
 */
const CENTRED = { x: 300, y: 90, width: 1320, height: 860 }

describe('its place', () => {
  test('a first launch opens small, fixed and centred, and its bounds are not kept', async () => {
    const { app, desktop } = await launchInMemory({ platform: 'darwin' })
    const window = desktop.window()
    expect(window.bounds()).toEqual({ x: 660, y: 180, width: 600, height: 680 })
    expect(window.look).toMatchObject({ resizable: false, visible: true })
    // A move and a close both save the place of a regular window, so both are tried before the
    // file is looked for.
    window.setBounds({ x: 0, y: 0, width: 600, height: 680 })
    window.close()
    expect(existsSync(join(app.folder('userData'), 'window-state.json'))).toBe(false)
  })

  test('it opens where it was, also after an earlier version that kept no note of the first steps', async () => {
    const { app, desktop } = await relaunch({ bounds: BOUNDS })
    expect(desktop.window().bounds()).toEqual(BOUNDS)
    expect(desktop.window().look).toMatchObject({ resizable: true, minimumSize: { width: 880, height: 600 } })
    // A saved window state counts as a sign that the first steps are done, so the flag is written
    // although the folder had none.
    expect(existsSync(join(app.folder('userData'), 'onboarding-complete.flag'))).toBe(true)
  })

  test.each([
    ['damaged', '{"bounds":'],
    ['of something else', '[]'],
    ['without a number', { bounds: { ...BOUNDS, x: 'left' } }],
    ['too small', { bounds: { ...BOUNDS, width: 870 } }],
    ['on a display that is gone', { bounds: { ...BOUNDS, x: 1821 } }],
  ])('a saved state that is %s gives the default place', async (_, saved) => {
    // The flag is written by hand so that the regular window opens, whatever the saved state is
    // worth.
    const { desktop } = await launchInMemory({}, (userData) => {
      writeFileSync(join(userData, 'onboarding-complete.flag'), '1')
      writeFileSync(join(userData, 'window-state.json'), typeof saved === 'string' ? saved : JSON.stringify(saved))
    })
    expect(desktop.window().bounds()).toEqual(CENTRED)
  })

  test('a maximised window comes back maximised over its old bounds', async () => {
    const { desktop } = await relaunch({ bounds: BOUNDS, maximized: true })
    expect(desktop.window().look.maximized).toBe(true)
    desktop.window().unmaximize()
    expect(desktop.window().bounds()).toEqual(BOUNDS)
  })

  test('a full-screen window comes back full screen, and its page learns when that ends', async () => {
    const { desktop, page } = await relaunch({ bounds: BOUNDS, fullScreen: true })
    expect(desktop.window().look).toMatchObject({ visible: true, fullScreen: true })
    expect(await page.tesselyn.isFullScreen()).toBe(true)
    const tell = vi.fn()
    page.tesselyn.onFullScreenChange(tell)
    desktop.window().setFullScreen(false)
    await Promise.resolve()
    expect(tell.mock.calls).toEqual([[false]])
  })

  test('moves are saved once they pause, and a close saves at once', async () => {
    const shell = await relaunch({ bounds: BOUNDS }, { platform: 'darwin' })
    const window = shell.desktop.window()
    window.setBounds({ ...BOUNDS, x: 1 })
    await vi.advanceTimersByTimeAsync(399)
    window.setBounds({ ...BOUNDS, x: 2 })
    await vi.advanceTimersByTimeAsync(399)
    // The second move came 399 ms after the first and restarted the wait, so after 798 ms nothing
    // is saved. One more millisecond makes 400 since the last move.
    expect(savedState(shell).bounds.x).toBe(100)
    await vi.advanceTimersByTimeAsync(1)
    expect(savedState(shell).bounds.x).toBe(2)
    window.maximize()
    window.close()
    // The bounds are those from before maximising, and the file is written without the clock
    // moving.
    expect(savedState(shell)).toEqual({ bounds: { ...BOUNDS, x: 2 }, maximized: true, fullScreen: false })
  })
})

describe('its page', () => {
  test('comes back after a crash, three times a minute at most', async () => {
    const { desktop } = await launchInMemory()
    const window = desktop.window()
    const crash = async (reason = 'crashed') => {
      window.page.crash({ reason, exitCode: 1 })
      await vi.advanceTimersByTimeAsync(499)
      // Counting after 499 ms leaves only loads of the 500th millisecond in the result, so an
      // earlier reload would give 0.
      const loadsBefore = window.loads.length
      await vi.advanceTimersByTimeAsync(1)
      return window.loads.length - loadsBefore
    }
    expect(await crash('clean-exit')).toBe(0)
    // The clean exit used up none of the three reloads. These four crashes take 2 seconds in all,
    // so the fourth gets none until a minute has passed.
    expect([await crash(), await crash('oom'), await crash(), await crash()]).toEqual([1, 1, 1, 0])
    await vi.advanceTimersByTimeAsync(60_000)
    expect(await crash()).toBe(1)
  })

  test('is reloaded after a hang only when the user wants it and it still hangs', async () => {
    const { desktop } = await launchInMemory()
    const window = desktop.window()
    const hang = async (ms: number) => {
      window.hang()
      await vi.advanceTimersByTimeAsync(ms)
      return desktop.boxes.length
    }
    expect(await hang(14_999)).toBe(0)
    window.recover()
    expect(await hang(15_000)).toBe(1)
    // The window recovers while the box is still open, so the choice of Reload has no effect and
    // the count of loads below stays at one.
    window.recover()
    desktop.boxes[0]?.choose('Reload')
    expect(await hang(15_000)).toBe(2)
    desktop.boxes[1]?.choose('Wait')
    await vi.advanceTimersByTimeAsync(14_999)
    expect(desktop.boxes).toHaveLength(2)
    expect(window.loads).toHaveLength(1)

    // This completes 15,000 ms since Wait was chosen; the window still hangs, so the user is asked
    // again.
    await vi.advanceTimersByTimeAsync(1)
    expect(desktop.boxes).toHaveLength(3)
    desktop.boxes[2]?.choose('Reload')
    await vi.advanceTimersByTimeAsync(500)
    expect(window.loads).toHaveLength(2)
  })
})
