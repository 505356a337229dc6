/*
 * Looks for a newer release on a timer or on request and keeps one status that tells how far the
 * update is. checkNow() asks the auto-updater first, if one loads; unless that leads to a
 * download, it reads the feed itself and then starts the bundle swap or offers the download page.
 * Library events and the background swap arrive outside that call and change the same status
 * through set(), so checks look at the status again after waiting. A signature failure ends the
 * use of the auto-updater for the life of this object.
 */
import type { Shell, ShellUpdater } from '../../../platform/shell.ts'
import { clamp } from '../../../shared/numbers.ts'
import { errorMessage } from '../../../shared/outcome.ts'
import type { ActionResult, AppUpdateStatus } from '../../../shared/stack.ts'
import { idleStatus } from '../../../shared/stack.ts'
import { withoutTrailingSlashes } from '../backend.ts'
import { createListeners } from '../listeners.ts'
import { defaultCanAutoInstall } from './mac/app-bundle.ts'
import type { MacInAppSwapper } from './mac/swapper.ts'
import { type FeedRelease, readLatestRelease } from './release-feed.ts'
import { isNewer } from './semver.ts'
import { UPDATE_SERVICE_UNREACHABLE } from './update-message.ts'

/**
 * Counted from start(), not from the first check, so checks come at 30 seconds, 15 minutes, 30
 * minutes and so on.
 */
const DEFAULT_CHECK_INTERVAL_MS = 900_000
const DEFAULT_INITIAL_DELAY_MS = 30_000

/**
 * Tells by the wording of the message, since takeError receives nothing else. "New version 1.3.0
 * is not signed by the application owner" matches, "sha512 checksum mismatch" does not.
 */
const isSignatureFailure = (message: string) => /code signature|not signed|publisher name/i.test(message)

export interface AppUpdaterOptions {
  appInfo: Pick<Shell['app'], 'version' | 'isPackaged' | 'platform' | 'execPath'>
  /** Empty in a build without a release feed. */
  feedUrl: string
  /**
   * If empty, a newer version is still announced, but with a null downloadUrl.
   */
  downloadPageUrl: string
  loadAutoUpdater: Shell['loadUpdater']
  /** For a Mac on which the auto-updater cannot install. */
  inAppSwap?: MacInAppSwapper
  /**
   * A rejection counts as no.
   */
  canAutoInstall?(): Promise<boolean>
  fetchImpl?: typeof fetch
}

/**
 * Keeps the application itself current, in the first of three ways that works: the desktop's auto-updater, the swap of
 * the bundle on macOS, or a link to the download page.
 */
export function createAppUpdater(options: AppUpdaterOptions) {
  const { appInfo, inAppSwap, fetchImpl = fetch, canAutoInstall = () => defaultCanAutoInstall(appInfo) } = options
  const feedUrl = withoutTrailingSlashes(options.feedUrl)
  const listeners = createListeners<[AppUpdateStatus]>('[updates] app update status listener threw:')
  const timers: NodeJS.Timeout[] = []
  let status = idleStatus()
  // Holds the promise rather than its result, so overlapping checks share one load and the event
  // handlers are attached once. A failed load resolves to undefined and is not tried again.
  let loading: Promise<ShellUpdater | undefined> | undefined
  // Set by a signature failure and not reset: such an installation cannot take an update in place,
  // however often it is asked.
  let isInstallBroken = false
  // Keeps later checks from downloading a version again whose swap failed. A different version is
  // still tried.
  let failedSwapVersion: string | undefined
  let hasLoggedNoSwap = false
  let isDisposed = false

  function set(fields: Partial<AppUpdateStatus>) {
    if (isDisposed) return
    // Starts from the idle status, so a field that is not named is reset. Going from "error" to
    // "checking" thus clears the error text.
    status = { ...idleStatus(), ...fields }
    listeners.notify(status)
  }

  const setAvailable = (version: string) =>
    set({ state: 'available', version, downloadUrl: options.downloadPageUrl || null })
  // Rounded and kept within 0 to 100: 99.6 becomes 100, and so does 104.
  const setDownloading = (version: string | null, percent: number) =>
    set({ state: 'downloading', version, percent: clamp(Math.round(percent), 0, 100) })
  const hasDownload = () => status.state === 'downloading' || status.state === 'ready'
  // A download counts as work in progress only while it can still be installed. After a signature
  // failure the check goes on to the feed instead.
  const isAtWork = () => !isInstallBroken && hasDownload()

  const isUpdate = ({ version }: FeedRelease) => isNewer(version, appInfo.version)

  // An ordinary error is shown, unless a download link is on offer, which stays useful and is
  // kept. A signature failure replaces a download in progress with the link.
  async function takeError(message: string) {
    if (!isSignatureFailure(message)) {
      if (status.state === 'available') console.warn(`[updates] auto-update error: ${message}`)
      else set({ state: 'error', version: status.version, error: message })
      return
    }
    console.warn(`[updates] auto-update unavailable (unsigned build): ${message}`)
    isInstallBroken = true
    // With no download on show there is nothing to take back.
    if (!hasDownload()) return
    const { release } = await readLatestRelease(feedUrl, fetchImpl)
    if (release && isUpdate(release)) setAvailable(release.version)
    else set({ state: 'idle' })
  }

  function follow(updater: ShellUpdater) {
    // An offered download link outlasts the library's checking and not-available events.
    updater.on('checking', () => status.state !== 'available' && set({ state: 'checking' }))
    updater.on('not-available', () => status.state !== 'available' && set({ state: 'idle' }))
    updater.on('available', (version) => setDownloading(version, 0))
    updater.on('progress', (percent) => setDownloading(status.version, percent))
    // Once installing is known to fail, "ready" would promise an update at quit that cannot
    // happen.
    updater.on('downloaded', (version) => !isInstallBroken && set({ state: 'ready', version, percent: 100 }))
    updater.on('cancelled', () => set({ state: 'idle' }))
    updater.on('error', takeError)
    return updater
  }

  // Gives undefined, with a logged reason, whenever the auto-updater cannot be used, and does not
  // reject. The simple conditions come first, so the install check runs only for a packaged build
  // with a feed and a loader.
  async function loadAutoUpdater(): Promise<ShellUpdater | undefined> {
    const skip = (line: string) => void console.info(`[updates] ${line}`)
    if (!appInfo.isPackaged) return skip('app updater skipped: development build (no signature, no update feed).')
    if (!feedUrl) return skip('app updater skipped: this build names no update feed.')
    if (!options.loadAutoUpdater) return skip('app updater skipped: not running inside the desktop shell.')
    if (!(await canAutoInstall().catch(() => false)))
      return skip('in-place install unavailable (not Developer ID signed); using the download-page feed check.')
    try {
      // Handlers are attached before the updater is handed out, so the events of the first check
      // are not missed.
      return follow(await options.loadAutoUpdater(feedUrl))
    } catch (error) {
      return skip(`app updater unavailable: ${errorMessage(error)}`)
    }
  }

  // Catches its own failures, because startSwap does not wait for it and a rejection would go
  // unhandled.
  async function prepareSwap(swapper: MacInAppSwapper, macFeed: string, version: string) {
    setDownloading(version, 0)
    try {
      await swapper.prepare(macFeed, version, (percent) => setDownloading(version, percent))
      console.info(`[updates] ${version} verified and staged; waiting for Restart to update.`)
      set({ state: 'ready', version, percent: 100, restartToUpdate: true })
    } catch (error) {
      const why = errorMessage(error)
      console.warn(`[updates] in-app update of ${version} failed, falling back to the download page: ${why}`)
      failedSwapVersion = version
      setAvailable(version)
    }
  }

  /** Whether a swap was started. It goes on in the background. */
  function startSwap({ version, macFeed }: FeedRelease): boolean {
    if (!inAppSwap || !macFeed || version === failedSwapVersion || isDisposed) return false
    // Asked at each check, as the answer may change, but the reason is logged just once.
    const reason = inAppSwap.unavailableReason()
    if (reason) {
      if (!hasLoggedNoSwap) console.info(`[updates] in-app update unavailable (${reason}); using the download page.`)
      hasLoggedNoSwap = true
      return false
    }
    // The status is "downloading" as soon as this call returns, because prepareSwap sets it before
    // its first wait. An overlapping check sees that and does not start a second swap.
    void prepareSwap(inAppSwap, macFeed, version)
    return true
  }

  /** Whether the auto-updater could read the feed. What it found arrives as events. */
  async function askAutoUpdater(updater: ShellUpdater): Promise<boolean> {
    try {
      await updater.check()
      return true
    } catch (error) {
      // The same failure may come as an event or as a rejection, so both places set the flag.
      if (isSignatureFailure(errorMessage(error))) isInstallBroken = true
      else console.warn(`[updates] auto-update check failed: ${errorMessage(error)}`)
      return false
    }
  }

  // Any step may end the check early: a disposed updater, a download already under way, or a build
  // with no feed to read.
  async function checkNow(): Promise<AppUpdateStatus> {
    if (isDisposed) return status
    loading ??= loadAutoUpdater()
    const updater = await loading
    const hasAutoUpdaterRead = updater && !isInstallBroken && (await askAutoUpdater(updater))
    // If the auto-updater found a release, its event has already set "downloading", and the feed
    // need not be read a second time.
    if (isAtWork() || !appInfo.isPackaged || !feedUrl) return status

    const { release, hasFailed } = await readLatestRelease(feedUrl, fetchImpl)
    // An overlapping check may have started a download while the feed was being read.
    if (isAtWork()) return status
    if (release && isUpdate(release)) {
      // The swap is tried only where no auto-updater was loaded, so the two do not both install.
      if (updater || !startSwap(release)) setAvailable(release.version)
    } else if (hasFailed && !hasAutoUpdaterRead) {
      // Reported only if neither reader reached the feed, and not over a link already offered. If
      // nothing newer was found, a left-over error or checking state goes back to idle, while an
      // offered link stays.
      if (status.state !== 'available') set({ state: 'error', error: UPDATE_SERVICE_UNREACHABLE })
    } else if (status.state === 'error' || status.state === 'checking') set({ state: 'idle' })
    return status
  }

  return {
    start(): void {
      // Repeated calls add no timers, and unref() lets the process exit while they are pending.
      if (timers.length > 0 || isDisposed) return
      timers.push(
        setTimeout(checkNow, DEFAULT_INITIAL_DELAY_MS).unref(),
        setInterval(checkNow, DEFAULT_CHECK_INTERVAL_MS).unref(),
      )
    },
    checkNow,

    /** Arms the staged swap, which starts when the application quits. */
    async restartToUpdate(): Promise<ActionResult> {
      // Only prepareSwap sets this flag, so a release that the auto-updater has ready is refused
      // here and installs at quit.
      if (!inAppSwap || !status.restartToUpdate) return { ok: false, reason: 'No update is ready to install.' }
      try {
        await inAppSwap.arm()
        return { ok: true, reason: null }
      } catch (error) {
        console.error(`[updates] could not arm the update: ${errorMessage(error)}`)
        return { ok: false, reason: 'Could not prepare the update. Try again later.' }
      }
    },

    status: () => status,
    onStatus: listeners.add,
    dispose(): void {
      // Set first, so that a check or swap still running can no longer change the status.
      isDisposed = true
      // In Node, clearTimeout also stops an interval.
      for (const timer of timers) clearTimeout(timer)
      inAppSwap?.dispose()
      listeners.clear()
    },
  }
}
