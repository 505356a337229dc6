/*
 * Builds a desktop in memory that implements `Shell`. A page's request goes through `requests`,
 * which copies arguments and results, to the functions registered on `channels`. What people and
 * the system do goes the other way: a `desktop` method emits through `events` or `changes` to
 * whoever subscribed on the shell. Shell methods leave their traces in `desktop`, and
 * `createWindow`, the quit sequence and `shell.windows` share one window list. Only the folders
 * under `home` exist on the real disk.
 */
import { mkdirSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createEvents } from '../events.ts'
import { createQuit } from '../quit.ts'
import { createRequests } from '../requests.ts'
import type { Bounds, MessageBox, Shell, ShellAppEvents, ShellWindow, WebPage, WindowOptions } from '../shell.ts'
import { bestWorkArea } from '../work-areas.ts'
import { createMemoryPage, createMemoryWindow, type MemoryWindow } from './window.ts'

/**
 * With nothing given, the shell is a packaged application on Linux with one display, the instance
 * lock free and the keyring usable after `unlock`.
 */
export interface MemoryShellOptions {
  platform?: string
  isPackaged?: boolean
  pageServer?: string
  version?: string
  commandLine?: string[]
  /** Holds the data folders; a new folder when left out. */
  home?: string
  /**
   * Passed on as it is; no folder is made read-only for it.
   */
  unwritableFolder?: string
  /** Another launch holds the single-instance lock. */
  isSecondLaunch?: boolean
  workAreas?: [Bounds, ...Bounds[]]
  /** On macOS when left out. */
  hasDock?: boolean
  canNotify?: boolean
  canEncrypt?: boolean
  /** Until then the keyring is locked. */
  unlocked?: Promise<void>
  loadUpdater?: Shell['loadUpdater']
}

/**
 * A box stays in `desktop.boxes` after its answer. Its promise settles once, so a second `choose`
 * or `fail` has no effect.
 */
export interface OpenBox extends MessageBox {
  window?: ShellWindow
  choose(button: string): void
  fail(error: Error): void
}

export const PLAIN_WINDOW: WindowOptions = {
  width: 800,
  height: 600,
  minimumSize: { width: 100, height: 100 },
  resizable: true,
  title: 'Orvane',
  backgroundColor: '#000000',
  macButtons: { x: 0, y: 0 },
  overlay: { color: '#000000', symbolColor: '#ffffff', height: 40 },
  pageArguments: [],
}

/**
 * The desktop for unit tests. Values are copied as the real channels copy them, and pages reach the main process
 * through the real bridge objects: `shell.desktop.window().page.bridges.tesselyn.connect()`.
 */
export function createMemoryShell({
  platform = 'linux',
  isPackaged = true,
  loadUpdater,
  pageServer,
  version = '1.2.3',
  commandLine = [],
  home = mkdtempSync(join(tmpdir(), 'orvane-')),
  isSecondLaunch = false,
  workAreas = [{ x: 0, y: 0, width: 1920, height: 1040 }],
  hasDock = platform === 'darwin',
  canNotify = true,
  canEncrypt = true,
  unlocked,
  unwritableFolder,
}: MemoryShellOptions = {}) {
  const events = createEvents<ShellAppEvents>()
  // Kept apart from the application's events: these reach subscribers through `shell.theme` and
  // `shell.power`, not through `app.on`.
  const changes = createEvents<{ theme: []; shutdown: []; resume: [] }>()
  const shortcuts = new Map<string, () => void>()
  let windows: MemoryWindow[] = []
  // Until the application sets its own rule, each permission is granted.
  let isAllowed = (_permission: string) => true
  let isUnlocked = false

  /** What a test sees of the desktop, and what people and the system do on it. */
  const desktop = {
    /** Set once the application has ended. */
    exitCode: undefined as number | undefined,
    isDark: true,
    isOnline: true,
    /** The command line with which the application starts anew after its end. */
    nextLaunch: undefined as readonly string[] | undefined,
    /** Addresses opened in the system's browser. */
    opened: [] as string[],
    notices: [] as { title: string; body: string; onClick(): void }[],
    boxes: [] as OpenBox[],
    dock: { isVisible: true, icon: '', bounces: 0 },
    userDefaults: {} as Record<string, string>,
    notificationId: '',
    /** The scheme whose links open the application. */
    scheme: '',

    /** The one open window. */
    window(): MemoryWindow {
      // Throws for no window as well as for two, so a test with several windows has to keep what
      // `openWindow` returned.
      const [window, ...others] = windows
      if (!window || others.length > 0) throw new Error(`${windows.length} windows are open.`)
      return window
    },
    /** Opens a plain window, where a test only needs a page that asks. */
    openWindow: () => createWindow(PLAIN_WINDOW),
    launchAgain: (commandLine: string[] = []) => events.emit('second-instance', commandLine),
    activate: () => events.emit('activate'),
    openUrl: (url: string) => events.emit('open-url', url),
    /** Windows asks whether the user's session may end. */
    askToEndSession: () => events.emit('session-ending'),
    quitForUpdate: () => events.emit('quit-for-update'),
    childGone: (type: string) => events.emit('child-gone', { type, reason: 'crashed', exitCode: 9 }),
    shutDown: () => changes.emit('shutdown'),
    wake: () => changes.emit('resume'),
    setDark(isDark: boolean) {
      // Changed before the event, because a listener is told nothing and reads `theme.isDark()`
      // itself.
      desktop.isDark = isDark
      changes.emit('theme')
    },
    // A shortcut that is not registered, or was released, does nothing.
    press: (accelerator: string) => shortcuts.get(accelerator)?.(),
    mayUse: (permission: string) => isAllowed(permission),
  }

  const { channels, answer, take } = createRequests()
  const requests = {
    async invoke(from: WebPage, channel: string, args: unknown[]) {
      // Copied at the moment of the call, so the page can change its arguments afterwards without
      // the handler noticing. A value that cannot be cloned, such as a function, rejects the
      // request.
      const copy = structuredClone(args)
      // Lets the page's own code go on first; a handler never runs inside the call that asked.
      await Promise.resolve()
      return structuredClone(await answer(from, channel, copy))
    },
    send(from: WebPage, channel: string, args: unknown[]) {
      const copy = structuredClone(args)
      // The copy is made at once but delivered later, so unlike in `invoke` a value that cannot be
      // cloned throws straight at the sender.
      queueMicrotask(() => take(from, channel, copy))
    },
  }

  const { quit, isQuitting } = createQuit(events, {
    closeWindows(done) {
      // Each close replaces `windows` with a filtered array, while this loop goes on over the one
      // it started with and skips none. Closing is synchronous here, so `done` can follow
      // directly.
      for (const window of windows) window.close()
      done()
    },
    end() {
      desktop.exitCode = 0
    },
  })

  // The window code and `shell.displays` share this function, so both judge by the same work
  // areas.
  const workAreaFor = (bounds: Bounds) => bestWorkArea(workAreas, bounds)

  function createWindow(options: WindowOptions): MemoryWindow {
    const page = createMemoryPage(requests, { arguments: options.pageArguments, platform })
    // Subscribed before "page-created" goes out, so even a crash caused by a listener of that
    // event is passed on.
    page.on('gone', (gone) => events.emit('page-gone', page, gone))
    // At this point the window does not exist yet: a listener that calls `windows.of(page)` gets
    // undefined.
    events.emit('page-created', page)
    const window = createMemoryWindow(options, page, {
      workAreaFor,
      onFocus() {
        // Runs before "window-focus" is emitted, so listeners find this window focused and the
        // others not.
        for (const other of windows) other.look.focused = other === window
        events.emit('window-focus')
      },
      onClosed() {
        windows = windows.filter((other) => other !== window)
        // The window has left the list by now. While quitting, the event is withheld: the windows
        // then close as a step of the end, not because the user closed the last one.
        if (windows.length === 0 && !isQuitting()) events.emit('window-all-closed')
      },
    })
    windows.push(window)
    return window
  }

  const appData = join(home, 'app-data')
  const folders = {
    appData,
    userData: join(appData, 'Orvane'),
    temp: join(home, 'temp'),
    downloads: join(home, 'Downloads'),
  }
  // `recursive` also accepts folders that exist, so a second shell can be given the same `home`
  // and find the files of the first.
  for (const folder of Object.values(folders)) mkdirSync(folder, { recursive: true })

  const dock = {
    hide() {
      desktop.dock.isVisible = false
    },
    show() {
      desktop.dock.isVisible = true
    },
    setIcon(path: string) {
      desktop.dock.icon = path
    },
    bounce() {
      desktop.dock.bounces += 1
    },
  }

  const shell: Shell = {
    app: {
      platform,
      isPackaged,
      pageServer,
      version,
      appPath: join(home, 'application'),
      resourcesPath: join(home, 'resources'),
      execPath: join(home, 'orvane'),
      commandLine,
      folder: (name) => folders[name],
      unwritableFolder,
      requestSingleInstanceLock: () => !isSecondLaunch,
      whenReady: () => Promise.resolve(),
      quit,
      relaunch(commandLine) {
        desktop.nextLaunch = commandLine
      },
      exit(code) {
        // The first code stays, even when it is 0: after `exit(1)`, a later `exit(0)` leaves 1.
        desktop.exitCode ??= code
      },
      on: events.on,
      setNotificationId(id) {
        desktop.notificationId = id
      },
      registerProtocolClient(scheme) {
        desktop.scheme = scheme
        return true
      },
      stealFocus() {},
      dock: hasDock ? dock : undefined,
      userDefault: (name) => desktop.userDefaults[name],
      setPermissionRule(rule) {
        // Replaces the rule before it; `desktop.mayUse` asks the latest one.
        isAllowed = rule
      },
    },
    windows: {
      create: createWindow,
      // A copy, because `createWindow` pushes into the list itself and would lengthen an array the
      // caller still holds.
      all: () => [...windows],
      // Finds open windows only; a closed one has left the list.
      of: (page) => windows.find((window) => window.page === page),
    },
    channels,
    displays: { workAreas: () => workAreas, workAreaFor },
    notifications: { isSupported: () => canNotify, show: (notice) => void desktop.notices.push(notice) },
    shortcuts: {
      register(accelerator, run) {
        // Takes letters, digits, underscores and plus signs: "Ctrl+Shift+K" passes, while "Ctrl+,"
        // and an empty string throw. Callers can thus be tested against a `register` that throws.
        if (!/^[\w+]+$/.test(accelerator)) throw new TypeError(`"${accelerator}" is no shortcut.`)
        // The first callback keeps the shortcut. After `releaseAll` it can be registered again.
        if (shortcuts.has(accelerator)) return false
        shortcuts.set(accelerator, run)
        return true
      },
      releaseAll: () => shortcuts.clear(),
    },
    theme: { isDark: () => desktop.isDark, onChange: (tell) => changes.on('theme', tell) },
    secrets: {
      async unlock() {
        // Waits for the test's promise, or hardly at all when none was given. `isAvailable` stays
        // false until this has passed, even with `canEncrypt`.
        await unlocked
        isUnlocked = true
      },
      isAvailable: () => canEncrypt && isUnlocked,
      // "hi" becomes "sealed:6869". Hex contains no colon, so `decrypt` can split at the one after
      // the seal.
      encrypt: (text) => Buffer.from(`sealed:${Buffer.from(text).toString('hex')}`),
      decrypt(secret) {
        // An encrypted empty text is just "sealed:" and comes back as an empty text; anything
        // without the seal throws.
        const [seal, hex = ''] = secret.toString().split(':')
        if (seal !== 'sealed') throw new Error('This was not encrypted here.')
        return Buffer.from(hex, 'hex').toString()
      },
    },
    power: {
      onShutdown: (tell) => changes.on('shutdown', tell),
      onResume: (tell) => changes.on('resume', tell),
    },
    network: { isOnline: () => desktop.isOnline },
    loadUpdater,
    openExternal: async (url) => void desktop.opened.push(url),
    messageBox: (box, window) =>
      new Promise((choose, fail) => {
        // Stays pending until the test answers. With the buttons "Quit" and "Cancel",
        // `choose('Cancel')` resolves to 1, the index that callers of `messageBox` expect; `fail`
        // rejects instead.
        desktop.boxes.push({ ...box, window, choose: (button) => choose(box.buttons.indexOf(button)), fail })
      }),
  }
  return { ...shell, desktop }
}

export type MemoryShell = ReturnType<typeof createMemoryShell>
