import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Shell, Unsubscribe } from '../../../platform/shell.ts'
import type { ActionResult, RendererApplyResult, UpdateCheckResult, UpdateStatuses } from '../../../shared/stack.ts'
import { idleStatus } from '../../../shared/stack.ts'
import type { BackendClient } from '../backend.ts'
import type { BuildSettings } from '../build-settings.ts'
import type { ConfigStore } from '../config/config-store.ts'
import { publicKeyFromRaw } from '../config/signatures.ts'
import { createListeners } from '../listeners.ts'
import type { Telemetry } from '../telemetry/telemetry.ts'
import { createAppUpdater } from './app-updater.ts'
import { markRendererMounted, takeRevertNotice } from './boot-guard.ts'
import { createMacInAppSwapper } from './mac/swapper.ts'
import { rendererLayout } from './page-bundles.ts'
import { createRendererUpdater } from './renderer-updater.ts'
import { messageForUpdateCheck } from './update-message.ts'

export interface UpdateWiringOptions {
  shell: Shell
  build: BuildSettings
  local: boolean
  /** In place of the build's own feed. */
  feedUrl?: string
  backend: BackendClient
  config: ConfigStore
  telemetry: Telemetry
  requestReload(): void
}

/** Whether the build is signed: only then does the installer's configuration name who published it. */
const namesPublisher = async (resourcesPath: string): Promise<boolean> =>
  /^publisherName:/m.test(await readFile(join(resourcesPath, 'app-update.yml'), 'utf8'))

function appUpdaterFor({ shell, build, feedUrl = build.updateFeedUrl }: UpdateWiringOptions) {
  const { app } = shell
  const inAppSwap =
    app.platform === 'darwin'
      ? createMacInAppSwapper({
          userDataDir: app.folder('userData'),
          execPath: app.execPath,
          isPackaged: app.isPackaged,
          platform: app.platform,
          currentVersion: app.version,
          feedUrl,
          updateHost: URL.canParse(build.updateFeedUrl) ? new URL(build.updateFeedUrl).hostname : '',
          publicKey: publicKeyFromRaw(build.appUpdatePublicKey),
        })
      : undefined
  return createAppUpdater({
    appInfo: app,
    feedUrl,
    downloadPageUrl: build.downloadPageUrl,
    loadAutoUpdater: shell.loadUpdater,
    inAppSwap,
    // Without a publisher, Windows would install whatever lies at the feed's address.
    ...(app.platform === 'win32' && { canAutoInstall: () => namesPublisher(app.resourcesPath) }),
  })
}

/** Creates the page's and the application's updater, and connects them to the configuration, telemetry and the page. */
export function createUpdateWiring(options: UpdateWiringOptions) {
  const { shell, build, local, backend, config, telemetry, requestReload } = options
  const userDataDir = shell.app.folder('userData')
  const layout = rendererLayout(userDataDir)
  const rendererUpdates = createRendererUpdater({
    userDataDir,
    backend,
    requestReload,
    appVersion: shell.app.version,
    publicKeys: build.updatePublicKeys,
    allowOverrides: shell.app.isPackaged,
    bundledRendererId: build.bundledRendererId,
  })
  const appUpdates = local ? undefined : appUpdaterFor(options)

  const listeners = createListeners<[UpdateStatuses]>('[stack] update status listener threw:')
  const updateStatuses = (): UpdateStatuses => ({
    renderer: rendererUpdates.status(),
    app: appUpdates?.status() ?? idleStatus(),
  })
  const notify = () => listeners.notify(updateStatuses())
  let hasCheckedCachedOffer = false
  let lastAppState = updateStatuses().app.state

  async function checkOffer(): Promise<void> {
    const override = config.getRendererOverride()
    await rendererUpdates.check({ override })
    // The updater ignores what arrives during a check, and that may have been a recall of this very bundle.
    if (config.getRendererOverride() !== override) await checkOffer()
  }

  const holdsCachedOffer = () => config.current().source === 'cache' && config.getRendererOverride() !== null

  const subscriptions: (Unsubscribe | undefined)[] = [
    // An offer from the cache may have been recalled since. It waits until the backend has confirmed it.
    config.onChanged(({ source }) => {
      if (source !== 'bundled' && !holdsCachedOffer()) void checkOffer()
    }),
    config.onConfirmed(() => {
      if (hasCheckedCachedOffer || !holdsCachedOffer()) return
      hasCheckedCachedOffer = true
      void checkOffer()
    }),
    rendererUpdates.onStatus(({ state }) => {
      if (state === 'applying') telemetry.captureUpdateApplied({ tier: 'renderer' })
      if (state === 'reverted') telemetry.captureUpdateReverted({ tier: 'renderer' })
      notify()
    }),
    appUpdates?.onStatus(({ state }) => {
      if (state === 'ready' && lastAppState !== 'ready') telemetry.captureUpdateApplied({ tier: 'app' })
      lastAppState = state
      notify()
    }),
  ]

  return {
    operations: {
      rendererUpdates,
      appUpdates,
      updateStatuses,
      onUpdateStatus: listeners.add,
      markRendererMounted: () => markRendererMounted(layout),

      applyRendererUpdate(): RendererApplyResult {
        if (rendererUpdates.status().state !== 'ready') return { applied: false, reason: 'No UI update is ready yet.' }
        const applied = rendererUpdates.applyPending()
        return { applied, reason: applied ? null : 'Could not apply the UI update right now.' }
      },

      restartToUpdate: async (): Promise<ActionResult> =>
        appUpdates?.restartToUpdate() ?? { ok: false, reason: 'App updates are unavailable in this build.' },

      async checkForUpdates(): Promise<UpdateCheckResult> {
        if (local) return { statuses: updateStatuses(), message: 'Updates are unavailable in local mode.' }
        const { lastError } = await config.refresh()
        if (config.current().source !== 'bundled') await checkOffer()
        await appUpdates?.checkNow()
        notify()
        const statuses = updateStatuses()
        return { statuses, message: messageForUpdateCheck(statuses, lastError === null) }
      },
    },

    reportRendererRevert() {
      const reverted = takeRevertNotice(layout)
      if (!reverted) return
      console.error(`[stack] renderer bundle ${reverted.bundleVersion} was reverted after repeated boot failures.`)
      telemetry.captureUpdateReverted({ tier: 'renderer' })
    },

    startAppUpdater: () => appUpdates?.start(),

    dispose() {
      for (const unsubscribe of subscriptions.splice(0)) unsubscribe?.()
      listeners.clear()
      appUpdates?.dispose()
    },
  }
}
