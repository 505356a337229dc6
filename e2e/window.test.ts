import { existsSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Page } from 'playwright'
import { afterEach, expect, test } from 'vitest'
import { startApplication } from './application.ts'
import { type LaunchOptions, launchOrvane, type Orvane } from './launch.ts'
import { openedPage } from './opened-page.ts'

const running: Orvane[] = []

async function launch(options?: LaunchOptions) {
  const orvane = await launchOrvane(options)
  running.push(orvane)
  return orvane
}

afterEach(() => Promise.all(running.splice(0).map(({ kill }) => kill())))

/** The window as the system sees it. */
async function systemWindow(page: Page) {
  const system = await page.context().newCDPSession(page)
  const { windowId } = await system.send('Browser.getWindowForTarget')
  return {
    bounds: async () => (await system.send('Browser.getWindowBounds', { windowId })).bounds,
    place: (bounds: object) => system.send('Browser.setWindowBounds', { windowId, bounds }),
  }
}

test('the window opens and its page reaches the main process', async () => {
  const { page, bridge, quit } = await launch()
  await expect.poll(() => page.title()).toBe('Orvane')
  expect(await bridge('isFullScreen')).toBe(false)
  expect(await quit()).toBe(0)
})

test('the window comes back where it was left', async () => {
  const place = { left: 40, top: 30, width: 1000, height: 640 }
  const first = await launch()
  await (await systemWindow(first.page)).place(place)
  await expect.poll(() => readFileSync(join(first.dataFolder, 'window-state.json'), 'utf8')).toContain('1000')
  await first.quit()

  const second = await launch({ dataFolder: first.dataFolder })
  expect(await (await systemWindow(second.page)).bounds()).toMatchObject(place)
})

test.runIf(process.platform === 'linux')('on Linux the first steps end in a maximised window', async () => {
  const { page, bridge } = await launch({ firstRun: true })
  await bridge('completeOnboarding')
  await expect.poll((await systemWindow(page)).bounds).toMatchObject({ windowState: 'maximized' })
})

test('a second launch hands over its link and brings the window to the front', async () => {
  const { page, dataFolder, log } = await launch()
  const window = await systemWindow(page)
  await window.place({ windowState: 'minimized' })

  const second = startApplication({ dataFolder, args: ['tesselyn://auth/callback?code=1'] })
  expect(await second.ended).toBe(0)
  await expect.poll(window.bounds).toMatchObject({ windowState: 'normal' })
  await expect.poll(() => log.join('\n')).toContain('deep link received')
})

test('an application that died leaves nothing in the way of the next', async () => {
  const first = await launch()
  await first.kill()
  // Windows' named pipe ends with its process.
  expect(existsSync(join(first.dataFolder, 'instance.sock'))).toBe(process.platform !== 'win32')
  const next = await launch({ dataFolder: first.dataFolder })
  expect(await next.bridge('isFullScreen')).toBe(false)
})

test('a page whose process dies comes back', async () => {
  const { page, dataFolder, log } = await launch()
  const system = await page.context().newCDPSession(page)
  system.send('Page.crash').catch(() => {})
  await expect.poll(() => log.join('\n')).toContain('reloading')
  const again = await openedPage(join(dataFolder, 'browser'))
  expect(await again.evaluate('tesselyn.isFullScreen()')).toBe(false)
})

test('a page stays in its window and among its own channels', async () => {
  const opened = join(mkdtempSync(join(tmpdir(), 'orvane-opened-')), 'addresses.txt')
  const { page } = await launch({ env: { TESSELYN_CAPTURE_EXTERNAL: opened } })
  const address = page.url()

  await page.evaluate("location.href = 'https://example.com/away'")
  await page.evaluate("location.href = URL.createObjectURL(new Blob(['Not ours'], { type: 'text/html' }))")
  // A window with an opener shares its process. Closed while the test's own debugger looks at it, it leaves the page halted.
  await page.evaluate("window.open('https://example.com/opened', '_blank', 'noopener')")
  await page.evaluate("window.open('http://example.com/unsafe', '_blank', 'noopener')")
  await expect.poll(() => existsSync(opened) && readFileSync(opened, 'utf8')).toBe('https://example.com/opened\n')
  expect(page.url()).toBe(address)
  await expect.poll(() => page.context().pages().length).toBe(1)

  const forged = await page.evaluate(`new Promise((resolve) => {
    addEventListener('orvane:answer', ({ detail }) => resolve(detail))
    dispatchEvent(new CustomEvent('orvane:call', { detail: { id: 7, path: ['agent:run'], args: [] } }))
  })`)
  expect(forged).toMatchObject({ error: 'There is no agent:run.' })
  expect(await page.evaluate('typeof orvaneTell')).toBe('undefined')
})

test("the browser's context menu opens only where there is text to copy or paste", async () => {
  const { page } = await launch()
  await page.evaluate("document.body.innerHTML = '<p>Words</p><textarea></textarea>'")
  const opensOn = (selector: string) =>
    page.evaluate(`document.querySelector('${selector}')
      .dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))`)

  expect([await opensOn('p'), await opensOn('textarea')]).toEqual([false, true])
  await page.evaluate("document.body.style.userSelect = 'text'")
  await page.locator('p').selectText()
  expect(await opensOn('p')).toBe(true)
})

test('a reload by the page starts it anew', async () => {
  const { page } = await launch()
  await page.evaluate('globalThis.wasHere = true; location.reload()')
  await expect.poll(() => page.evaluate('globalThis.wasHere').catch(() => true)).toBeUndefined()
  expect(await page.evaluate('tesselyn.isFullScreen()')).toBe(false)
})

test('the page gets a notice when the system turns dark', async () => {
  const { page } = await launch()
  await page.evaluate('tesselyn.onSystemThemeChange((theme) => { globalThis.theme = theme })')
  await page.emulateMedia({ colorScheme: 'dark' })
  await expect.poll(() => page.evaluate('globalThis.theme')).toBe('dark')
})

test.runIf(process.platform === 'linux')("addresses and notices go through Linux's own programs", async () => {
  const programs = mkdtempSync(join(tmpdir(), 'orvane-programs-'))
  const calls = join(programs, 'calls.txt')
  for (const name of ['xdg-open', 'notify-send']) {
    // It prints a word at once, as when the user clicks the notice.
    writeFileSync(join(programs, name), `#!/bin/sh\necho "${name}" "$@" >> ${calls}\necho default\n`, { mode: 0o755 })
  }
  const { page, bridge } = await launch({
    env: { PATH: `${programs}:${process.env.PATH}`, TESSELYN_SKIP_SYSTEM_BROWSER: '' },
  })
  await page.evaluate('tesselyn.onFocusChat((chatId) => { globalThis.focused = chatId })')
  await bridge('notifyNeedsInput', { chatId: 'chat-1', title: 'Doors', body: 'Approve script edit' })
  await expect.poll(() => page.evaluate('globalThis.focused')).toBe('chat-1')
  await page.evaluate("window.open('https://example.com/a?b=c&d=$HOME', '_blank', 'noopener')")
  await expect.poll(() => readFileSync(calls, 'utf8')).toContain('xdg-open https://example.com/a?b=c&d=$HOME\n')
  expect(readFileSync(calls, 'utf8')).toContain('Doors Approve script edit')
})
