import { spawn } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { raceWithTimeout } from '../../shared/timing.ts'
import type { Bounds } from '../shell.ts'
import { type DevToolsSession, talkOverPipe } from './devtools.ts'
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
  session: DevToolsSession
  close(): Promise<void>
  /** Whether the window has left the screen, or is about to. Its browser may still be storing what the page has written. */
  isClosing(): boolean
  /** Settles when the browser has ended and its profile is free. */
  ended: Promise<void>
}

/** A browser that does not react any more would keep the application from ending. */
const REACT_WITHIN_MS = 5000
/** One that is closing first stores what the page has written in its last minute, which may take long on a busy machine. */
const CLOSE_WITHIN_MS = 30_000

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
    // A process that waits for a second page, and competes with the first at its start.
    'SpareRendererForSitePerProcess',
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
    // The page fetches only pictures and sounds. A separate process for that would delay the start by a tenth.
    'enable-features=NetworkServiceInProcess2',
    'remote-debugging-pipe',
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
  const program = spawn(options.program, flags(options), {
    // What a terminal sends to all its programs, such as Ctrl+C, must not end the browser before the application.
    detached: process.platform !== 'win32',
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  })
  const [, , , toBrowser, fromBrowser] = program.stdio as unknown as [null, null, null, Writable, Readable]
  const { browser, attach } = talkOverPipe(toBrowser, fromBrowser)
  const ended = new Promise<void>((resolve) => program.once('exit', () => resolve()))
  let isClosing = false
  const isLate = async (limitMs: number) => (await raceWithTimeout(ended, limitMs, 'late')) === 'late'
  async function close() {
    browser.send('Browser.close').then(
      () => {
        isClosing = true
      },
      () => {},
    )
    if (!(await isLate(REACT_WITHIN_MS))) return
    if (!isClosing || (await isLate(CLOSE_WITHIN_MS - REACT_WITHIN_MS))) program.kill('SIGKILL')
  }

  const targetId = await new Promise<string>((resolve, reject) => {
    program.once('error', reject)
    program.once('exit', (code) => reject(new Error(`It ended at once, with code ${code}.`)))
    let ours: string | undefined
    browser.on('Target.targetCreated', ({ targetInfo: { type, targetId } }) => {
      if (type !== 'page') return
      // There is only one window: closes any other that the page manages to open.
      if (ours) return void browser.send('Target.closeTarget', { targetId }).catch(() => {})
      ours = targetId
      resolve(targetId)
    })
    browser.on('Target.targetDestroyed', ({ targetId }) => {
      // Elsewhere than on Linux the browser outlives its last window.
      if (targetId !== ours) return
      isClosing = true
      void close()
    })
    browser.send('Target.setDiscoverTargets', { discover: true }).catch(() => {})
  })
  return { session: await attach(targetId), close, isClosing: () => isClosing, ended }
}
