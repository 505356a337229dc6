import { type CDPSession, launch } from 'puppeteer-core'
import type { Bounds } from '../shell.ts'
import { PAGE_ORIGIN } from './page-files.ts'

export interface BrowserOptions {
  program: string
  /** The folder in which the browser keeps the page's storage. One browser at a time may use it. */
  profile: string
  bounds: Bounds
  /** No window appears; the page can still be driven and photographed. */
  isOffScreen: boolean
}

/** One window of a browser that was started for it alone. */
export interface BrowserWindow {
  session: CDPSession
  close(): Promise<void>
  /** Settles when the browser has ended and its profile is free. */
  ended: Promise<void>
}

/** Keeps the browser from asking its maker's hosts anything, and from asking the user. */
const QUIET = [
  'no-first-run',
  'no-default-browser-check',
  'no-pings',
  'disable-background-networking',
  'disable-breakpad',
  'disable-client-side-phishing-detection',
  'disable-component-extensions-with-background-pages',
  'disable-component-update',
  'disable-default-apps',
  'disable-domain-reliability',
  'disable-extensions',
  'disable-search-engine-choice-screen',
  'disable-sync',
  'hide-crash-restore-bubble',
  'metrics-recording-only',
  `disable-features=${[
    'AutofillServerCommunication',
    'CertificateTransparencyComponentUpdater',
    'MediaRouter',
    'NetworkTimeServiceQuerying',
    'OptimizationHints',
    'Translate',
  ]}`,
  // Updates and sign-in have no switch of their own: they ask where nobody answers.
  `component-updater=url-source=${PAGE_ORIGIN}`,
  `gaia-url=${PAGE_ORIGIN}`,
  // The page stores no passwords, so the browser never needs to open the user's keyring.
  'password-store=basic',
  'use-mock-keychain',
  // Without it a bar over the page would warn of the flags before.
  'test-type',
]
const NEVER_THROTTLED = [
  'disable-background-timer-throttling',
  'disable-backgrounding-occluded-windows',
  'disable-renderer-backgrounding',
]

function flags({ profile, bounds, isOffScreen }: BrowserOptions): string[] {
  const isRoot = process.getuid?.() === 0
  return [
    ...QUIET,
    ...NEVER_THROTTLED,
    // Our own prompt tells of a page that hangs.
    'disable-hang-monitor',
    `user-data-dir=${profile}`,
    // A window opened on the page's own address has no address bar.
    `app=${PAGE_ORIGIN}/`,
    `window-size=${bounds.width},${bounds.height}`,
    `window-position=${bounds.x},${bounds.y}`,
    ...(isOffScreen ? ['headless=new'] : []),
    // Root is met in containers, where the browser's sandbox cannot start and shared memory is small.
    ...(isRoot ? ['no-sandbox', 'disable-dev-shm-usage'] : []),
  ].map((flag) => `--${flag}`)
}

export async function openBrowserWindow(options: BrowserOptions): Promise<BrowserWindow> {
  const browser = await launch({
    executablePath: options.program,
    pipe: true,
    ignoreDefaultArgs: true,
    args: flags(options),
    defaultViewport: null,
    waitForInitialPage: false,
    handleSIGHUP: false,
    handleSIGINT: false,
    handleSIGTERM: false,
  })
  const ended = new Promise<void>((resolve) => browser.process()?.once('exit', () => resolve()))
  const target = await browser.waitForTarget((target) => target.type() === 'page')

  browser.on('targetdestroyed', (gone) => {
    // Elsewhere than on Linux the browser outlives its last window.
    if (gone === target) void browser.close()
  })
  browser.on('targetcreated', async (other) => {
    // Whatever the page still managed to open beside its window.
    if (other.type() === 'page') await (await other.page())?.close()
  })
  return { session: await target.createCDPSession(), close: () => browser.close(), ended }
}

/** What fails because its window was closed in the meantime. */
export const isWindowClosed = (cause: unknown) => cause instanceof Error && cause.name === 'TargetCloseError'
