/*
 * Presents a browser window, steered through a DevTools session, as a ShellWindow. Commands wait
 * for the browser to open and then run asynchronously, while getters answer at once from variables
 * kept here. Those variables are brought up to date by asking the browser, after a change of state
 * and whenever the page reports its look, and the differences found become the window's events.
 */
import type { Protocol } from 'devtools-protocol'
import { createEvents } from '../events.ts'
import type { Bounds, MessageBox, ShellWindow, ShellWindowEvents } from '../shell.ts'
import type { BrowserWindow } from './browser.ts'
import type { DevToolsSession } from './devtools.ts'
import type { ChromiumPage } from './page.ts'

type WindowState = NonNullable<Protocol.Browser.Bounds['windowState']>

/**
 * States without an entry are silent: going from maximized to minimized emits only `unmaximize`.
 */
const STATE_EVENTS: Partial<Record<WindowState, [enter: keyof ShellWindowEvents, leave: keyof ShellWindowEvents]>> = {
  maximized: ['maximize', 'unmaximize'],
  fullscreen: ['enter-full-screen', 'leave-full-screen'],
}

/**
 * A window of the installed browser. It appears as soon as it is created, with the system's title bar, and lets
 * people choose any size.
 */
export function createChromiumWindow(
  openingBounds: Bounds,
  chromiumPage: ChromiumPage,
  openBrowser: (bounds: Bounds) => Promise<BrowserWindow>,
) {
  const events = createEvents<ShellWindowEvents>()
  let bounds = openingBounds
  let normalBounds = bounds
  let state: WindowState = 'normal'
  let isFocused = false
  let isDestroyed = false
  // Replaced once the browser is open, so the returned object calls it through a function of its
  // own and does not copy this first value.
  let isClosing = () => false

  const opened = openBrowser(openingBounds).then((browser) => {
    isClosing = browser.isClosing
    browser.ended.then(end)
    chromiumPage.attach(browser.session)
    return browser
  })
  opened.catch((cause: Error) => {
    if (isDestroyed) return
    console.error(`[window] The browser opened no window: ${cause.message}`)
    process.exitCode = 1
    end()
  })

  // Runs its body once, whether the browser ended or never opened. Listeners of `close` still find
  // isDestroyed() false; those of `closed` find it true and the page destroyed.
  function end() {
    if (isDestroyed) return
    events.emit('close')
    isDestroyed = true
    chromiumPage.destroy()
    events.emit('closed')
  }

  /** What is asked of a window that is closing or gone is not done. */
  const act = (run: (session: DevToolsSession) => Promise<unknown>) =>
    void opened.then(({ session }) => run(session)).catch(() => {})

  // Asks for the window's id on each call, so none has to be stored. It leaves the variables above
  // as they are; only `look` changes bounds and state.
  async function place(session: DevToolsSession, bounds: Protocol.Browser.Bounds) {
    const { windowId } = await session.send('Browser.getWindowForTarget')
    await session.send('Browser.setWindowBounds', { windowId, bounds })
  }

  async function enter(session: DevToolsSession, next: WindowState) {
    // The browser goes from one special state to another only by way of the normal one.
    if (state !== 'normal') await place(session, { windowState: 'normal' })
    if (next !== 'normal') await place(session, { windowState: next })
    await look(session)
  }

  // Compares what the browser reports with what was known. The variables are all set before the
  // first event goes out, so a listener that calls bounds() or isMaximized() gets the new values.
  async function look(session: DevToolsSession) {
    const { bounds: found } = await session.send('Browser.getWindowForTarget')
    const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = found
    const [before, stateBefore] = [bounds, state]
    bounds = { x: left, y: top, width, height }
    state = windowState
    // Keeps the last bounds of the normal state. A window of 800 by 600 that is maximised to 1920
    // by 1040 still has 800 by 600 as its normal size, while `bounds` holds the larger one.
    if (state === 'normal') normalBounds = bounds
    if (state !== stateBefore) {
      // From maximized to fullscreen this emits `unmaximize` first and `enter-full-screen` second.
      const left = STATE_EVENTS[stateBefore]?.[1]
      const entered = STATE_EVENTS[state]?.[0]
      if (left) events.emit(left)
      if (entered) events.emit(entered)
    }
    if (before.x !== bounds.x || before.y !== bounds.y) events.emit('move')
    if (before.width !== bounds.width || before.height !== bounds.height) events.emit('resize')
  }

  /** Looks first: a page hears late that its window was minimised. */
  async function unfold(session: DevToolsSession) {
    await look(session)
    if (state === 'minimized') await enter(session, 'normal')
  }

  chromiumPage.on('look', (now) => {
    // Repeated reports of a focused page emit nothing more; focus has to be lost in between.
    if (now.isFocused && !isFocused) events.emit('focus')
    isFocused = now.isFocused
    act(look)
  })
  // Only the first load counts, so `ready-to-show` is emitted once.
  const unwatch = chromiumPage.on('loaded', () => {
    unwatch()
    events.emit('ready-to-show')
  })
  chromiumPage.on('unresponsive', () => events.emit('unresponsive'))
  chromiumPage.on('responsive', () => events.emit('responsive'))

  // Unlike `act`, this lets a failure through: the caller's promise rejects when the browser did
  // not open or the page did not load.
  const load = async (run: () => Promise<void>) => {
    await opened
    await run()
  }

  const window: ShellWindow = {
    page: chromiumPage.page,
    hasOuterTitleBar: process.platform === 'linux',
    isDestroyed: () => isDestroyed,
    show: () => act(unfold),
    focus: () =>
      act(async (session) => {
        await unfold(session)
        await session.send('Page.bringToFront')
      }),
    restore: () => act(unfold),
    minimize: () => act((session) => enter(session, 'minimized')),
    maximize: () => act((session) => enter(session, 'maximized')),
    unmaximize: () => act((session) => enter(session, 'normal')),
    // Only asks the browser to close. The `close` and `closed` events follow when its `ended`
    // promise resolves.
    close: () => void opened.then(({ close }) => close()).catch(() => {}),
    // A minimised window counts as visible too.
    isVisible: () => !isDestroyed,
    isFocused: () => isFocused,
    isMinimized: () => state === 'minimized',
    isMaximized: () => state === 'maximized',
    isFullScreen: () => state === 'fullscreen',
    setFullScreen: (on) => act((session) => enter(session, on ? 'fullscreen' : 'normal')),
    bounds: () => bounds,
    // Does not look afterwards, so bounds() gives the old values until the next look.
    setBounds({ x, y, width, height }) {
      act((session) => place(session, { left: x, top: y, width, height }))
    },
    normalBounds: () => normalBounds,
    setMinimumSize() {},
    setResizable() {},
    setAlwaysOnTop() {},
    setBackgroundColor() {},
    setOverlay() {},
    flash() {},
    loadUrl: (url) => load(() => chromiumPage.load(url)),
    loadFile: (path) => load(() => chromiumPage.loadFile(path)),
    on: events.on,
  }
  return {
    window,
    opened,
    isClosing: () => isClosing(),
    // False once the window is gone and while its page does not answer, as the box is drawn by the
    // page.
    canAsk: () => !isDestroyed && chromiumPage.isAnswering(),
    ask: (box: MessageBox) => chromiumPage.ask(box),
  }
}

export type ChromiumWindow = ReturnType<typeof createChromiumWindow>
