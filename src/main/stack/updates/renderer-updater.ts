import { errorMessage } from '../../../shared/outcome.ts'
import { createSingleFlight } from '../../../shared/single-flight.ts'
import type { RendererUpdateStatus } from '../../../shared/stack.ts'
import { createListeners } from '../listeners.ts'
import { type BundleInstallOptions, cleanScratch, installBundle } from './bundle-installer.ts'
import { describeInvalidOverride, fetchOffer, type OfferSource, type RendererOverride } from './bundle-offer.ts'
import {
  activeBundleForApp,
  clearActiveBundle,
  clearRefusedBundle,
  pruneVersions,
  readActiveBundle,
  readRefusedBundle,
  rendererLayout,
  writeActiveBundle,
} from './page-bundles.ts'
import { satisfiesMinimum } from './semver.ts'

export interface RendererUpdaterOptions extends OfferSource, BundleInstallOptions {
  userDataDir: string
  requestReload(): void
  /** Off in development, where no bundle may replace the page that is being worked on. */
  allowOverrides?: boolean
  /** An offer of this version means the page that was shipped with the application. */
  bundledRendererId?: string | null
}

/** Keeps the window's page current between releases. A new page is parked until the user applies it. */
export function createRendererUpdater(options: RendererUpdaterOptions) {
  const { appVersion, allowOverrides = true, bundledRendererId } = options
  const layout = rendererLayout(options.userDataDir)
  const listeners = createListeners<[RendererUpdateStatus]>('[updates] renderer status listener threw:')
  const flight = createSingleFlight<RendererUpdateStatus>()
  const activeBundleVersion = () => activeBundleForApp(readActiveBundle(layout), appVersion)?.bundleVersion ?? null

  let status: RendererUpdateStatus = { state: 'idle', bundleVersion: activeBundleVersion(), error: null }
  let parkedBundle: RendererOverride | undefined
  /** The window still shows a bundle that is no longer active. */
  let isReturnParked = false

  function set(state: RendererUpdateStatus['state'], bundleVersion: string | null, error: string | null = null) {
    status = { state, bundleVersion, error }
    listeners.notify(status)
    return status
  }

  const idle = () => set('idle', activeBundleVersion())

  function fail(text: string) {
    console.error(`[updates] renderer bundle update abandoned: ${text}`)
    return set('error', activeBundleVersion(), text)
  }

  function skip(version: string, why: string) {
    console.info(`[updates] skipping renderer bundle ${version}: ${why}`)
    return idle()
  }

  function park(bundle?: RendererOverride) {
    parkedBundle = bundle
    isReturnParked = !bundle
    // At once, so that the next start loads the shipped page even if the user never applies the return.
    if (!bundle) clearActiveBundle(layout)
    return set('ready', bundle?.bundle_version ?? null)
  }

  function dropParked() {
    parkedBundle = undefined
    isReturnParked = false
  }

  function recall() {
    const active = activeBundleVersion()
    if (active) console.info(`[updates] renderer bundle ${active} was recalled by the server.`)
    if (active || isReturnParked) return park()
    dropParked()
    return idle()
  }

  async function takeOffer(offer: RendererOverride) {
    const { bundle_version: version, min_app_version: minimum } = offer
    if (readRefusedBundle(layout) === version) return skip(version, 'the crash-loop guard already reverted it.')
    clearRefusedBundle(layout)

    if (version === activeBundleVersion()) return idle()
    if (version === bundledRendererId) return recall()
    if (version === parkedBundle?.bundle_version) return park(parkedBundle)
    if (!satisfiesMinimum(appVersion, minimum)) return skip(version, `it needs app ${minimum}, this is ${appVersion}.`)

    set('downloading', version)
    const installed = await installBundle(layout, offer, options)
    return installed.ok ? park(offer) : fail(installed.error)
  }

  async function runCheck(args: { override?: unknown }) {
    cleanScratch(layout)
    if (!allowOverrides) return idle()
    const answer = 'override' in args ? { ok: true as const, offer: args.override ?? null } : await fetchOffer(options)
    if (!answer.ok) return fail(answer.error)
    if (answer.offer === undefined) return idle()
    if (answer.offer === null) return recall()
    const invalid = describeInvalidOverride(answer.offer)
    return invalid ? fail(invalid) : takeOffer(answer.offer as RendererOverride)
  }

  function activate({ bundle_version: bundleVersion, min_app_version: minAppVersion }: RendererOverride): boolean {
    console.info(`[updates] applying parked renderer bundle ${bundleVersion} (chip confirm)`)
    const previousVersion = activeBundleVersion()
    try {
      writeActiveBundle(layout, {
        bundleVersion,
        minAppVersion,
        entry: 'index.html',
        installedAtMs: Date.now(),
        previousVersion,
        installedByAppVersion: appVersion,
      })
    } catch (error) {
      fail(`Could not activate the new renderer: ${errorMessage(error)}`)
      return false
    }
    pruneVersions(layout, previousVersion ? [bundleVersion, previousVersion] : [bundleVersion])
    dropParked()
    set('applying', bundleVersion)
    return true
  }

  function revertToBundled() {
    clearActiveBundle(layout)
    dropParked()
    set('reverted', null)
  }

  return {
    /** Without `override` the backend is asked for its offer. A call during a check gets that check's result. */
    check: (args: { override?: unknown } = {}) =>
      flight.run(() => runCheck(args).catch((error) => fail(errorMessage(error)))),

    /** Whether the window is now being reloaded onto what was parked. */
    applyPending(): boolean {
      if (isReturnParked) {
        console.info('[updates] applying parked kill-switch reload to the bundled renderer')
        revertToBundled()
      } else if (!parkedBundle || !activate(parkedBundle)) return false
      try {
        options.requestReload()
      } catch (error) {
        console.error('[updates] renderer reload request failed:', error)
      }
      return true
    },

    revertToBundled,
    status: () => status,
    activeBundleVersion,
    onStatus: listeners.add,
  }
}
