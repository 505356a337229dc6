import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { MemoryShellOptions } from '../../platform/memory/shell.ts'
import type { ChromeTheme } from '../../shared/channels.ts'
import { launchInMemory } from './launch-fixture.ts'

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  vi.spyOn(console, 'info').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
})

const ONBOARDING = { x: 660, y: 180, width: 600, height: 680 }
const WORK_AREA = { x: 0, y: 0, width: 1920, height: 1040 }

describe('the first steps', () => {
  test('end with a window that has grown over the display, and may begin again', async () => {
    const { desktop, page } = await launchInMemory()
    const window = desktop.window()
    await page.tesselyn.completeOnboarding()
    await vi.advanceTimersByTimeAsync(160)
    expect(window.bounds().width).toBeGreaterThan(600)
    expect(window.bounds().width).toBeLessThan(1920)
    await vi.advanceTimersByTimeAsync(200)
    expect(window.bounds()).toEqual(WORK_AREA)
    expect(window.look).toMatchObject({ resizable: true, minimumSize: { width: 880, height: 600 } })

    await page.tesselyn.resetOnboarding()
    await vi.advanceTimersByTimeAsync(360)
    expect(window.bounds()).toEqual(ONBOARDING)
    expect(window.look.resizable).toBe(false)

    await page.tesselyn.ensureWorkingSize()
    await vi.advanceTimersByTimeAsync(360)
    expect(window.bounds()).toEqual(WORK_AREA)
  })

  test('leave a window alone that has its working size', async () => {
    const bounds = { x: 10, y: 10, width: 1000, height: 700 }
    const { desktop, page } = await launchInMemory({}, (userData) => {
      writeFileSync(join(userData, 'window-state.json'), JSON.stringify({ bounds }))
    })
    await page.tesselyn.ensureWorkingSize()
    await vi.advanceTimersByTimeAsync(360)
    expect(desktop.window().bounds()).toEqual(bounds)
  })
})

test.each([
  ['linux', 'light', '#ABCDEF', '#ABCDEF', '#5c5c66'],
  ['linux', 'light', 'red', '#f3f3f5', '#5c5c66'],
  ['win32', 'other', undefined, '#0c0c0e', '#8e8e96'],
  ['darwin', 'light', '#ABCDEF', '#0c0c0e', '#8e8e96'],
])('on %s the theme %s with %s colours the title bar %s', async (platform, theme, color, shown, symbolColor) => {
  const { desktop, page } = await launchInMemory({ platform })
  await page.tesselyn.setTitleBarTheme(theme as ChromeTheme, color)
  const overlay = { color: shown, symbolColor, height: 40 }
  expect(desktop.window().look).toMatchObject({ overlay, backgroundColor: shown })
})

test.each([
  [undefined, {}, { maximized: true }],
  [undefined, { maximized: true }, { maximized: false }],
  [undefined, { fullScreen: true }, { maximized: false }],
  ['Maximize', {}, { maximized: true }],
  ['Minimize', { maximized: true }, { minimized: true, maximized: true }],
  ['None', {}, { minimized: false, maximized: false }],
])('a double click on the title bar, with the setting %s and a window %j', async (setting, before, after) => {
  const { desktop, page } = await launchInMemory({ platform: 'darwin' })
  if (setting) desktop.userDefaults.AppleActionOnDoubleClick = setting
  Object.assign(desktop.window().look, before)
  await page.tesselyn.titleBarDoubleClick()
  expect(desktop.window().look).toMatchObject(after)
})

describe('a chat that waits for its user', () => {
  const notice = { chatId: 'chat-1', title: 'Doors', body: 'Answer questions' }

  async function waiting(options?: MemoryShellOptions) {
    const application = await launchInMemory(options)
    return { ...application, window: application.desktop.window(), tesselyn: application.page.tesselyn }
  }

  test('is told once in eight seconds, and a click leads to it', async () => {
    const { desktop, window, tesselyn } = await waiting({ platform: 'darwin' })
    await tesselyn.notifyNeedsInput(notice)
    await vi.advanceTimersByTimeAsync(7999)
    await tesselyn.notifyNeedsInput(notice)
    expect([desktop.notices.length, desktop.dock.bounces]).toEqual([1, 1])
    await tesselyn.notifyNeedsInput({ ...notice, body: 'Approve script edit' })
    await vi.advanceTimersByTimeAsync(1)
    await tesselyn.notifyNeedsInput(notice)
    expect([desktop.notices.length, desktop.dock.bounces]).toEqual([3, 3])

    const focused = vi.fn()
    tesselyn.onFocusChat(focused)
    window.minimize()
    desktop.notices[0]?.onClick()
    await Promise.resolve()
    expect(window.look).toMatchObject({ minimized: false, focused: true })
    expect(focused.mock.calls).toEqual([['chat-1']])
  })

  test('flashes on Windows until the window has the focus, each time where notices cannot be shown', async () => {
    const { desktop, window, tesselyn } = await waiting({ platform: 'win32', canNotify: false })
    for (let times = 0; times < 2; times++) {
      await tesselyn.notifyNeedsInput(notice)
      expect(window.look.flashing).toBe(true)
      window.focus()
      expect(window.look.flashing).toBe(false)
    }
    expect(desktop.notices).toEqual([])
  })

  test('is reached by one system-wide shortcut', async () => {
    const { desktop, window, tesselyn } = await waiting({ platform: 'win32' })
    const focused = vi.fn()
    tesselyn.onFocusNeedsInput(focused)
    const press = async (accelerator: string) => {
      desktop.press(accelerator)
      await Promise.resolve()
      return focused.mock.calls.length
    }
    expect(await tesselyn.setFocusNeedsInputShortcut(' Control+Shift+O ')).toEqual({ ok: true })
    expect(await press('Control+Shift+O')).toBe(1)
    expect(window.look).toMatchObject({ focused: true, alwaysOnTop: false })
    expect(await tesselyn.setFocusNeedsInputShortcut('Control+?')).toEqual({ ok: false })
    expect(await press('Control+Shift+O')).toBe(1)
    expect(await tesselyn.setFocusNeedsInputShortcut('  ')).toEqual({ ok: true })
    expect(await tesselyn.setFocusNeedsInputShortcut(null)).toEqual({ ok: true })
  })
})
