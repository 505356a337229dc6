import { spawn } from 'node:child_process'
import { networkInterfaces, tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Protocol } from 'devtools-protocol'
import { downloadsFolder } from '../data-folder.ts'
import { createEvents } from '../events.ts'
import { createQuit } from '../quit.ts'
import { createRequests } from '../requests.ts'
import type { Bounds, MessageBox, Shell, ShellAppEvents, WindowOptions } from '../shell.ts'
import { bestWorkArea, centredIn } from '../work-areas.ts'
import { type BrowserWindow, openBrowserWindow } from './browser.ts'
import { type DevToolsSession, GoneError } from './devtools.ts'
import { createKeyringSecrets } from './keyring.ts'
import { createKnownDesktop } from './known-desktop.ts'
import { createNotices } from './notices.ts'
import { createChromiumPage, NOBODY_CHOSE } from './page.ts'
import { PAGE_ORIGIN } from './page-files.ts'
import { takeSingleInstance } from './single-instance.ts'
import { type ChromiumWindow, createChromiumWindow } from './window.ts'

export interface ChromiumShellOptions {
  browserProgram: string
  /** No window appears; the page can still be driven and photographed. */
  isOffScreen: boolean
  version: string
  appPath: string
  appData: string
  userData: string
  unwritableFolder?: string
  pageServer?: string
  /** The scripts that place the bridge objects in a page with these launch arguments. */
  pageScripts(pageArguments: string[]): { besidePage: string; pageObjects: string }
}

type Permission = Protocol.Browser.PermissionDescriptor

/** The web permissions by the names under which the application judges them. */
const PERMISSIONS: [name: string, ...permissions: Permission[]][] = [
  ['clipboard-sanitized-write', { name: 'clipboard-write' }],
  ['clipboard-read', { name: 'clipboard-read' }],
  ['geolocation', { name: 'geolocation' }],
  ['media', { name: 'camera' }, { name: 'microphone' }],
  ['midi', { name: 'midi' }],
  ['notifications', { name: 'notifications' }],
]

const OPENERS: Partial<Record<string, string[]>> = {
  darwin: ['open'],
  win32: ['rundll32', 'url.dll,FileProtocolHandler'],
}

const BOX_SIZE = { width: 420, height: 190 }
const WAKE_CHECK_MS = 5000
const ASLEEP_AFTER_MS = 30_000

/** The desktop of a machine that has a browser: each window is an application window of its own browser process. */
export function createChromiumShell(options: ChromiumShellOptions): Shell {
  const { appPath, appData, userData, pageServer } = options
  const { platform, execPath, argv } = process
  const events = createEvents<ShellAppEvents>()
  const changes = createEvents<{ theme: []; resume: []; shutdown: [] }>()
  const requests = createRequests()
  const desktop = createKnownDesktop(join(userData, 'desktop.json'))
  let windows: ChromiumWindow[] = []
  let otherLaunchWaits = false
  let isAllowed = (_permission: string) => false
  const profileIsFree = new Map<string, Promise<void>>()

  const workAreaFor = (bounds: Bounds) => bestWorkArea(desktop.get().workAreas, bounds)
  const firstWorkArea = () => desktop.get().workAreas[0]

  const { quit, isQuitting } = createQuit(events, {
    closeWindows(done) {
      let open = windows.length
      if (open === 0) done()
      for (const { window } of windows) {
        window.on('closed', () => {
          open -= 1
          if (open === 0) done()
        })
        window.close()
      }
    },
    end: () => process.exit(),
  })

  /** Two browsers cannot share a profile: one opens when the one before is gone. */
  function openBrowser(profile: string, bounds: Bounds): Promise<BrowserWindow> {
    const opening = (profileIsFree.get(profile) ?? Promise.resolve()).then(() =>
      openBrowserWindow({
        program: options.browserProgram,
        isOffScreen: options.isOffScreen,
        profile: join(userData, profile),
        bounds,
      }),
    )
    profileIsFree.set(
      profile,
      opening.then(({ ended }) => ended).catch(() => {}),
    )
    return opening
  }

  const createPage = (pageArguments: string[]) =>
    createChromiumPage({ ...requests, ...options.pageScripts(pageArguments) })

  async function setPermissions(session: DevToolsSession) {
    for (const [name, ...permissions] of PERMISSIONS) {
      const setting = isAllowed(name) ? 'granted' : 'denied'
      for (const permission of permissions) await session.send('Browser.setPermission', { permission, setting })
    }
  }

  async function learnScreens(session: DevToolsSession) {
    const { screenInfos } = await session.send('Emulation.getScreenInfos')
    const areas = screenInfos.map(({ availLeft, availTop, availWidth, availHeight }) => ({
      x: availLeft,
      y: availTop,
      width: availWidth,
      height: availHeight,
    }))
    const [first, ...others] = areas
    if (first) desktop.learn({ workAreas: [first, ...others] })
  }

  function createWindow({ pageArguments, x, y, width, height }: WindowOptions) {
    const page = createPage(pageArguments)
    page.page.on('gone', (gone) => events.emit('page-gone', page.page, gone))
    events.emit('page-created', page.page)

    const isPlaced = x !== undefined && y !== undefined
    const bounds = isPlaced ? { x, y, width, height } : centredIn(firstWorkArea(), { width, height })
    const window = createChromiumWindow(bounds, page, (bounds) => openBrowser('browser', bounds))
    windows.push(window)
    /** At the very first start the screen's size was a guess. */
    function centre() {
      const centred = centredIn(firstWorkArea(), bounds)
      const wasMisplaced = !isPlaced && (centred.x !== bounds.x || centred.y !== bounds.y)
      const isUntouched = window.window.bounds().width === width
      if (wasMisplaced && isUntouched && !options.isOffScreen) window.window.setBounds(centred)
    }
    window.opened
      .then(({ session }) => Promise.all([setPermissions(session), learnScreens(session).then(centre)]))
      .catch((cause) => {
        if (!(cause instanceof GoneError)) console.warn('[window] The browser did not take every setting.', { cause })
      })
    page.on('look', ({ isDark }) => {
      if (desktop.learn({ isDark })) changes.emit('theme')
    })
    window.window.on('focus', () => events.emit('window-focus'))
    window.window.on('closed', () => {
      windows = windows.filter((other) => other !== window)
      if (windows.length === 0 && !isQuitting()) events.emit('window-all-closed')
    })
    return window.window
  }

  /** In a small window of its own: there is no other, or its page does not answer. */
  async function askAlone(box: MessageBox): Promise<number> {
    const page = createPage([])
    const { window } = createChromiumWindow(centredIn(firstWorkArea(), BOX_SIZE), page, (bounds) =>
      openBrowser('browser-box', bounds),
    )
    const isReady = new Promise<void>((resolve) => {
      page.on('loaded', resolve)
      window.on('closed', resolve)
    })
    await window.loadUrl(`${PAGE_ORIGIN}/`)
    await isReady
    if (window.isDestroyed()) return NOBODY_CHOSE
    const choice = await page.ask(box)
    window.close()
    return choice
  }

  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) {
    process.on(signal, () => {
      changes.emit('shutdown')
      quit()
    })
  }

  // A clock that jumps tells that the machine slept.
  let lastCheck = Date.now()
  setInterval(() => {
    if (Date.now() - lastCheck > ASLEEP_AFTER_MS) changes.emit('resume')
    lastCheck = Date.now()
  }, WAKE_CHECK_MS).unref()

  return {
    app: {
      platform,
      isPackaged: pageServer === undefined,
      pageServer,
      version: options.version,
      appPath,
      resourcesPath: appPath,
      execPath,
      commandLine: argv,
      folder: (name) => ({ userData, appData, temp: tmpdir(), downloads: downloadsFolder() })[name],
      unwritableFolder: options.unwritableFolder,
      requestSingleInstanceLock: () =>
        takeSingleInstance(userData, argv, (commandLine) => {
          events.emit('second-instance', commandLine)
          return { waits: otherLaunchWaits }
        }),
      whenReady: () => Promise.resolve(),
      quit,
      exit: (code) => process.exit(code),
      relaunch() {
        otherLaunchWaits = true
      },
      on: events.on,
      setNotificationId() {},
      registerProtocolClient: () => false,
      stealFocus() {},
      userDefault: () => undefined,
      setPermissionRule(rule) {
        isAllowed = rule
      },
    },
    windows: {
      create: createWindow,
      all: () => windows.filter(({ isClosing }) => !isClosing()).map(({ window }) => window),
      of: (page) => windows.find(({ window }) => window.page === page)?.window,
    },
    channels: requests.channels,
    displays: { workAreas: () => desktop.get().workAreas, workAreaFor },
    notifications: createNotices(),
    shortcuts: { register: () => false, releaseAll() {} },
    theme: { isDark: () => desktop.get().isDark, onChange: (tell) => changes.on('theme', tell) },
    secrets: createKeyringSecrets({ keyFile: join(userData, 'keyring-key.txt') }),
    power: {
      onShutdown: (tell) => changes.on('shutdown', tell),
      onResume: (tell) => changes.on('resume', tell),
    },
    network: {
      isOnline: () =>
        Object.values(networkInterfaces()).some((addresses) => addresses?.some(({ internal }) => !internal)),
    },
    openExternal(url) {
      const [program = 'xdg-open', ...args] = OPENERS[platform] ?? []
      return new Promise((resolve, reject) => {
        const opener = spawn(program, [...args, url], { stdio: 'ignore', detached: true })
        opener.on('error', reject).on('spawn', resolve).unref()
      })
    },
    async messageBox(box, window) {
      const parent = windows.find((other) => !window || other.window === window)
      const choice = parent?.canAsk() ? await parent.ask(box) : await askAlone(box)
      return choice === NOBODY_CHOSE ? box.cancelId : choice
    },
  }
}
