import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { createMemoryShell } from '../../platform/memory/shell.ts'
import type { LspMessage } from '../../shared/channels.ts'
import { armSwap } from '../stack/updates/mac/swap-helper.ts'
import { createFailures, launchInMemory } from './launch-fixture.ts'
import { start } from './start.ts'

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] })
  for (const level of ['info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
})

const HEADLESS = ['orvane', '--orvane-mcp-headless']

test('a launch opens the window with its page, which reaches the main process', async () => {
  const { desktop, app, page } = await launchInMemory()
  expect(desktop.window().loads).toEqual([join(app.appPath, 'dist/page/index.html')])
  expect(page.tesselyn.version).toBe('1.2.3')
  expect(await page.stackBridge.getInfo()).toMatchObject({ mode: 'local' })
})

test('a message that makes no sense does no harm', async () => {
  const { page } = await launchInMemory()
  page.lspBridge.send(null as unknown as LspMessage)
  await vi.waitFor(() =>
    expect(console.error).toHaveBeenCalledWith('[channels] lsp:toServer failed:', expect.any(Error)),
  )
})

test('a page that belongs to no window is not answered', async () => {
  const { desktop, page } = await launchInMemory()
  desktop.window().close()
  await expect(page.stackBridge.getInfo()).rejects.toThrow('This page may not ask.')
})

describe('a data folder that cannot be written', () => {
  const unwritableFolder = '/home/ada/.config/Orvane'

  test('is told over the first window, which does not wait for the answer', async () => {
    const { desktop, app, page } = await launchInMemory({ platform: 'darwin', unwritableFolder })
    await vi.waitFor(() => expect(desktop.boxes).toMatchObject([{ window: desktop.window() }]))
    expect(desktop.boxes[0]?.detail).toContain(unwritableFolder)
    expect(await page.stackBridge.getInfo()).toMatchObject({ mode: 'local' })
    desktop.boxes[0]?.fail(new Error('No display'))

    desktop.window().close()
    desktop.launchAgain()
    await vi.waitFor(() => expect(desktop.window().look.visible).toBe(true))
    expect(desktop.boxes).toHaveLength(1)
    app.quit()
    await vi.waitFor(() => expect(desktop.exitCode).toBe(0), { interval: 1, timeout: 10_000 })
  })

  test('is told by a start in the background when a window opens', async () => {
    const { desktop } = await launchInMemory({ commandLine: HEADLESS, unwritableFolder })
    expect(desktop.boxes).toEqual([])
    desktop.launchAgain()
    await vi.waitFor(() => expect(desktop.boxes).toHaveLength(1))
  })
})

describe('another launch', () => {
  test('ends at once where one runs already', async () => {
    const { desktop, windows } = await launchInMemory({ isSecondLaunch: true })
    expect([desktop.exitCode, windows.all().length]).toEqual([0, 0])
  })

  test('brings the window forward, or back when it was closed', async () => {
    const { desktop } = await launchInMemory({ platform: 'darwin' })
    desktop.window().minimize()
    desktop.launchAgain()
    expect(desktop.window().look).toMatchObject({ minimized: false, focused: true })
    desktop.window().close()
    desktop.launchAgain(HEADLESS)
    expect(() => desktop.window()).toThrow('0 windows')
    desktop.launchAgain()
    expect(desktop.window().look.focused).toBe(true)
  })

  test('during the end starts the application anew afterwards', async () => {
    const { app, desktop } = await launchInMemory()
    app.quit()
    const commandLine = ['orvane', 'tesselyn://auth']
    desktop.launchAgain(commandLine)
    await vi.waitFor(() => expect(desktop.exitCode).toBe(0), { interval: 1, timeout: 10_000 })
    expect(desktop.nextLaunch).toEqual(commandLine)
  })
})

describe('in the background', () => {
  test('the application ends when nobody needs it for three minutes', async () => {
    const { desktop, windows } = await launchInMemory({ platform: 'darwin', commandLine: HEADLESS })
    expect([windows.all().length, desktop.dock.isVisible]).toEqual([0, false])
    await vi.advanceTimersByTimeAsync(179_999)
    expect(desktop.exitCode).toBeUndefined()
    await vi.advanceTimersByTimeAsync(1)
    expect(desktop.exitCode).toBe(0)
  })

  test.each(['launchAgain', 'activate'] as const)('%s shows it, and it stays', async (action) => {
    const { desktop } = await launchInMemory({ platform: 'darwin', commandLine: HEADLESS })
    desktop[action]()
    expect([desktop.window().loads.length, desktop.dock.isVisible]).toEqual([1, true])
    await vi.advanceTimersByTimeAsync(200_000)
    expect(desktop.exitCode).toBeUndefined()
  })
})

test('usage figures that are not written yet are saved at quit', async () => {
  const { app, desktop, page } = await launchInMemory()
  const { id: chatId } = await page.tesselyn.createChat({ projectId: 'unconnected', projectName: 'Unsorted' })
  await page.tesselyn.appendChatMessage({ chatId, role: 'user', text: 'Make it red' })
  app.quit()
  await vi.waitFor(() => expect(desktop.exitCode).toBe(0), { interval: 1, timeout: 10_000 })
  const { days } = JSON.parse(readFileSync(join(app.folder('userData'), 'usage-stats.json'), 'utf8'))
  expect(Object.values(days)).toMatchObject([{ chats: 1 }])
})

test('when Windows is about to shut down the chats are written, and Orvane goes on in case it does not', async () => {
  const { app, desktop, page } = await launchInMemory({ platform: 'win32' })
  const { id: chatId } = await page.tesselyn.createChat({ projectId: 'unconnected', projectName: 'Unsorted' })
  const say = (text: string) => page.tesselyn.appendChatMessage({ chatId, role: 'user', text })
  for (const text of ['Make it red', 'Make it blue']) {
    await say(text)
    desktop.askToEndSession()
    const history = () => readFileSync(join(app.folder('userData'), 'chat-history.json'), 'utf8')
    await vi.waitFor(() => expect(history()).toContain(text))
  }
  expect([desktop.exitCode, desktop.boxes]).toEqual([undefined, []])
})

test('a change of the system theme reaches the page', async () => {
  const { desktop, page } = await launchInMemory()
  const tell = vi.fn()
  page.tesselyn.onSystemThemeChange(tell)
  desktop.setDark(false)
  await Promise.resolve()
  expect(tell.mock.calls).toEqual([['light']])
})

test('the page is held to its entry, without rights of its own', async () => {
  const { desktop } = await launchInMemory()
  const { page } = desktop.window()
  page.openWindow('https://a.example/')
  page.openWindow('file:///etc/passwd')
  expect(desktop.opened).toEqual(['https://a.example/'])
  expect(page.navigate('https://a.example/')).toBe(false)
  expect(['clipboard-sanitized-write', 'geolocation'].map(desktop.mayUse)).toEqual([true, false])
})

test('a page that reloads itself gets its entry chosen anew', async () => {
  const { desktop } = await launchInMemory()
  const window = desktop.window()
  expect(window.page.navigate(`${window.page.url()}#top`)).toBe(false)
  await vi.waitFor(() => expect(window.loads).toHaveLength(2))
})

test('development loads the page from its server, where it may navigate', async () => {
  const { desktop } = await launchInMemory({ isPackaged: false, pageServer: 'http://localhost:5173/' })
  const window = desktop.window()
  expect(window.loads).toEqual(['http://localhost:5173/'])
  expect(window.page.navigate('http://localhost:5173/other')).toBe(true)
  expect(window.page.navigate('http://localhost:5174/')).toBe(false)
})

test('a forgotten rejection is logged, an exception that nothing caught ends the application with its chats saved', async () => {
  const { app, desktop, failures, page } = await launchInMemory()
  const { id: chatId } = await page.tesselyn.createChat({ projectId: 'unconnected', projectName: 'Unsorted' })
  await page.tesselyn.appendChatMessage({ chatId, role: 'user', text: 'Make it red' })
  failures.emit('unhandledRejection', new Error('forgotten'), Promise.resolve())
  expect(desktop.exitCode).toBeUndefined()
  failures.emit('uncaughtException', new Error('broken'))
  await vi.waitFor(() => expect(desktop.exitCode).toBe(1))
  expect(vi.mocked(console.error).mock.calls.join()).toMatch(/forgotten.*broken/s)
  expect(readFileSync(join(app.folder('userData'), 'chat-history.json'), 'utf8')).toContain('Make it red')
})

test('the application goes on when nobody reads its log any more', async () => {
  const { desktop, failures } = await launchInMemory()
  failures.stdout.emit('error', new Error('write EPIPE'))
  expect(desktop.exitCode).toBeUndefined()
})

test('an application that cannot open its window ends', async () => {
  const shell = createMemoryShell()
  shell.windows.create = () => {
    throw new Error('No display')
  }
  await start(shell, createFailures())
  expect(shell.desktop.exitCode).toBe(1)
})

test('links of its own open the application', async () => {
  const { desktop } = await launchInMemory()
  expect(desktop.scheme).toBe('tesselyn')
})

test.skipIf(process.platform === 'win32')(
  'an armed update swap starts with the quit (needs a POSIX shell)',
  async () => {
    const { app } = await launchInMemory()
    vi.useRealTimers()
    const updatesDir = join(app.folder('userData'), 'updates')
    armSwap({ updatesDir, target: join(updatesDir, 'no.app'), staged: join(updatesDir, 'none.app') })
    app.quit()
    await expect.poll(() => readFileSync(join(updatesDir, 'orvane-swap.log'), 'utf8')).toContain('missing bundle')
  },
)
