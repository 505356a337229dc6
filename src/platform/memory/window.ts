/*
 * Imitates a web page and the window around it, in memory. Each load gives the page a new document
 * with its own bridge objects; their requests go to `PageRequests`, and what the main process
 * sends goes to the document loaded at that moment. The window keeps its state in `look` and
 * `normal`, loads through its page, and reports focus and closing to the desktop that made it.
 * State changes come before their events, except that "close" is emitted while the window still
 * exists.
 */
import { pathToFileURL } from 'node:url'
import { type Bridges, createBridges } from '../../bridge/bridge.ts'
import { createEvents } from '../events.ts'
import type {
  Bounds,
  GoneProcess,
  ShellWindow,
  ShellWindowEvents,
  Size,
  TitleBarOverlay,
  WebPage,
  WebPageEvents,
  WindowOptions,
} from '../shell.ts'
import { centredIn } from '../work-areas.ts'

type Guard = Parameters<WebPage['guard']>[0]

/** What a page asks of the main process, already bound to the page that asks. */
export interface PageRequests {
  invoke(from: WebPage, channel: string, args: unknown[]): Promise<unknown>
  send(from: WebPage, channel: string, args: unknown[]): void
}

/**
 * Shared by all shells of the same module instance, so two pages never have the same id, even
 * across shells. The first is 1.
 */
let pageCount = 0

export function createMemoryPage(requests: PageRequests, launch: { arguments: string[]; platform: string }) {
  const events = createEvents<WebPageEvents>()
  const id = ++pageCount
  // A crash makes the page "gone", which `load` undoes; `isDestroyed` stays false for it. `send`
  // throws in both states other than "alive".
  let state: 'alive' | 'gone' | 'destroyed' = 'alive'
  let address = ''
  let guard: Guard | undefined
  let pushes = createEvents<Record<string, unknown[]>>()
  let bridges: Bridges

  const page = {
    id,
    isDestroyed: () => state === 'destroyed',
    url: () => address,
    send(channel: string, ...payload: unknown[]) {
      if (state !== 'alive') throw new Error('The page is gone.')
      // Both are fixed now, though delivery comes later. If another document is loaded in between,
      // the message goes to the old one's listeners and the new document never sees it.
      const [document, copy] = [pushes, structuredClone(payload)]
      queueMicrotask(() => document.emit(channel, ...copy))
    },
    guard(rules: Guard) {
      guard = rules
    },
    on: events.on,

    /** The three bridge objects as the document that is loaded now has them. */
    get bridges() {
      return bridges
    },
    /** The page asks for a new window. */
    openWindow: (url: string) => guard?.onWindowOpen(url),
    /** The page navigates by itself; true when it was let. */
    navigate(url: string): boolean {
      // Only navigation by the page itself is put to the guard; `load`, which the window calls, is
      // not. Without a guard the page may go anywhere.
      if (guard && !guard.mayNavigate(url)) return false
      page.load(url)
      return true
    },
    say: (message: string) => events.emit('console-message', message),
    crash(gone: GoneProcess = { reason: 'crashed', exitCode: 5 }) {
      state = 'gone'
      events.emit('gone', gone)
    },

    load(url: string) {
      address = url
      state = 'alive'
      // A fresh emitter ends the subscriptions of the document before. The bridges below hold on
      // to this constant, so old bridges cannot subscribe to the new document.
      const document = createEvents<Record<string, unknown[]>>()
      pushes = document
      bridges = createBridges(
        {
          invoke: (channel, ...args) => requests.invoke(page, channel, args),
          send: (channel, ...args) => requests.send(page, channel, args),
          on: (channel, listener) => document.on(channel, listener),
        },
        launch,
      )
      events.emit('replaced')
    },
    destroy() {
      state = 'destroyed'
    },
  }
  // Gives `bridges` its first value, so the page can ask before its window loads anything. Nobody
  // can have subscribed yet, so this "replaced" goes unheard.
  page.load('')
  return page satisfies WebPage
}

export type MemoryPage = ReturnType<typeof createMemoryPage>

/** A window that only keeps what it was told, and on which a test does what a user would. */
export function createMemoryWindow(
  options: WindowOptions,
  page: MemoryPage,
  desktop: { workAreaFor(bounds: Bounds): Bounds; onFocus(): void; onClosed(): void },
) {
  const events = createEvents<ShellWindowEvents>()
  let normal = centredIn(desktop.workAreaFor({ x: 0, y: 0, width: 1, height: 1 }), options)
  // Needs both coordinates; with `x` alone the window stays centred. A given position is taken as
  // it is, even outside the work areas.
  if (options.x !== undefined && options.y !== undefined) normal = { ...normal, x: options.x, y: options.y }
  let isDestroyed = false
  let wasReady = false

  /** What the window shows and is, for tests to look at. */
  const look = {
    title: options.title,
    visible: false,
    focused: false,
    minimized: false,
    maximized: false,
    fullScreen: false,
    resizable: options.resizable,
    minimumSize: options.minimumSize,
    alwaysOnTop: false,
    backgroundColor: options.backgroundColor,
    overlay: options.overlay as TitleBarOverlay,
    flashing: false,
  }

  // `source` is what the caller named and what `loads` records; `url` is what the page shows. They
  // differ for files: a path is recorded, a "file:" address loaded.
  function load(source: string, url = source) {
    page.load(url)
    window.loads.push(source)
    // Deferred, so a caller can still subscribe right after loading. The event comes once per
    // window, however many loads follow, and not at all if the window was closed meanwhile.
    queueMicrotask(() => {
      if (wasReady || isDestroyed) return
      wasReady = true
      events.emit('ready-to-show')
    })
    return Promise.resolve()
  }

  const window = {
    page,
    look,
    /** Every file or address that it was told to load. */
    loads: [] as string[],

    on: events.on,
    isDestroyed: () => isDestroyed,
    show() {
      look.visible = true
    },
    focus() {
      look.focused = true
      look.flashing = false
      // Takes the focus from the other windows and emits the application's event before this
      // window's own.
      desktop.onFocus()
      events.emit('focus')
    },
    restore() {
      look.minimized = false
    },
    minimize() {
      look.minimized = true
      look.focused = false
    },
    maximize() {
      look.maximized = true
      events.emit('maximize')
    },
    unmaximize() {
      look.maximized = false
      events.emit('unmaximize')
    },
    close() {
      if (isDestroyed) return
      // Listeners of "close" can still use the page and read the bounds. By "closed" the page is
      // destroyed, but the desktop lists the window until `onClosed`.
      events.emit('close')
      isDestroyed = true
      page.destroy()
      events.emit('closed')
      desktop.onClosed()
    },
    isVisible: () => look.visible,
    isFocused: () => look.focused,
    isMinimized: () => look.minimized,
    isMaximized: () => look.maximized,
    isFullScreen: () => look.fullScreen,
    setFullScreen(on: boolean) {
      // Setting the present state again emits nothing.
      if (look.fullScreen === on) return
      look.fullScreen = on
      events.emit(on ? 'enter-full-screen' : 'leave-full-screen')
    },
    // `normal` is left alone while maximised or full screen, so the old bounds return afterwards.
    // The copy keeps callers from changing it.
    bounds: () => (look.maximized || look.fullScreen ? desktop.workAreaFor(normal) : { ...normal }),
    /** As the system does, it never goes below the minimum size. */
    setBounds({ x, y, width, height }: Bounds) {
      const { minimumSize } = look
      // With a minimum of 100 by 100, a request for 50 by 300 gives 100 by 300. Both events
      // follow, whichever part changed.
      normal = { x, y, width: Math.max(width, minimumSize.width), height: Math.max(height, minimumSize.height) }
      events.emit('move')
      events.emit('resize')
    },
    normalBounds: () => ({ ...normal }),
    setMinimumSize(size: Size) {
      // Applies from the next `setBounds`; the present bounds stay.
      look.minimumSize = size
    },
    setResizable(on: boolean) {
      look.resizable = on
    },
    setAlwaysOnTop(on: boolean) {
      look.alwaysOnTop = on
    },
    setBackgroundColor(color: string) {
      look.backgroundColor = color
    },
    setOverlay(overlay: TitleBarOverlay) {
      look.overlay = overlay
    },
    flash(on: boolean) {
      look.flashing = on
    },
    loadUrl: (url: string) => load(url),
    loadFile: (path: string) => load(path, pathToFileURL(path).href),

    /** The page hangs, or answers again. */
    hang: () => events.emit('unresponsive'),
    recover: () => events.emit('responsive'),
  }
  return window satisfies ShellWindow
}

export type MemoryWindow = ReturnType<typeof createMemoryWindow>
