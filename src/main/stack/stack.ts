import { join } from 'node:path'
import { setImmediate as yieldToEventLoop } from 'node:timers/promises'
import type { Shell, Unsubscribe } from '../../platform/shell.ts'
import { setIncludeDevOnlyModels } from '../../shared/models.ts'
import type { AccountActionResult, FeedbackSubmission, OpsNotice, StackInfo } from '../../shared/stack.ts'
import { raceWithTimeout } from '../../shared/timing.ts'
import { requestAccountPortal } from './account/account-portal.ts'
import { createAccountRecord } from './account/account-record.ts'
import { type DeepLinks, parseRobloxCallback } from './account/deep-links.ts'
import { submitFeedback } from './account/feedback.ts'
import { followSignIn } from './account/follow-sign-in.ts'
import { createSessionManager, type SessionManager } from './account/session-manager.ts'
import { createTokenStore } from './account/token-store.ts'
import { createBackendClient, LOCAL_MODE_MESSAGE, localOnlyBackend, withoutTrailingSlashes } from './backend.ts'
import { readBuildSettings } from './build-settings.ts'
import { createChangelogFeed } from './config/changelog.ts'
import { startConfigPolling } from './config/config-poller.ts'
import { createConfigStore } from './config/config-store.ts'
import { followOpsNotice, readOpsNotice } from './config/ops-notice.ts'
import { openHttpsUrl } from './open-external.ts'
import { hashLocalId, zeroFinish } from './runs/run-records.ts'
import { createRunReporter } from './runs/run-reporter.ts'
import { resolveStackEnv, type StackEnv } from './stack-env.ts'
import { createConsentStore } from './telemetry/consent.ts'
import { reportOnboarding } from './telemetry/onboarding.ts'
import { createTelemetry } from './telemetry/telemetry.ts'
import { createUpdateWiring } from './updates/update-wiring.ts'

/** How long a quit and a sign-out wait for the backend to accept the ends of runs. */
const SETTLE_BUDGET_MS = 1500
/** How long a quit waits for a session that is being renewed. Without its answer the user would have to sign in again. */
const REFRESH_BUDGET_MS = 5000

export interface StackOptions {
  shell: Shell
  deepLinks: DeepLinks
  openExternal(url: string): Promise<void>
  /** As set by the user; what a build brings along is added here. */
  env: StackEnv
  hasLocalProviderKey(): Promise<boolean>
  /** Loads the window's page anew, after a page bundle was applied. */
  requestReload(): void
}

/** One step of the start. When it fails, the next is still taken. */
function step(name: string, action: () => unknown): void {
  try {
    action()
  } catch (error) {
    console.error(`[stack] ${name} failed:`, error)
  }
}

function buildStack({ shell, deepLinks, openExternal, hasLocalProviderKey, requestReload, ...options }: StackOptions) {
  const { isPackaged, version: appVersion, appPath, platform } = shell.app
  const dataFolder = shell.app.folder('userData')
  const build = readBuildSettings(appPath)
  const env = resolveStackEnv({ env: options.env, isPackaged, builtIn: build })
  const local = env.TESSELYN_API_BASE_URL === undefined
  const mode: StackInfo['mode'] = local ? 'local' : 'remote'
  const accountsUrl = withoutTrailingSlashes(env.TESSELYN_ACCOUNTS_URL ?? build.accountsUrl)
  setIncludeDevOnlyModels(!isPackaged)

  const backend = env.TESSELYN_API_BASE_URL
    ? createBackendClient({
        baseUrl: env.TESSELYN_API_BASE_URL,
        appVersion,
        getToken: () => session.getToken(),
        onUnauthorized: () => process.env.TESSELYN_DEBUG && console.info('[stack] backend reported 401.'),
      })
    : localOnlyBackend()
  const store = createTokenStore(join(dataFolder, 'auth-session.enc'), shell.secrets)
  const session: SessionManager = createSessionManager({ backend, store, openExternal })
  const account = createAccountRecord({ local, backend, session })
  const cachePath = join(dataFolder, 'config-cache.json')
  const config = createConfigStore({ backend, appVersion, publicKeys: build.updatePublicKeys, cachePath })
  const changelog = createChangelogFeed({ backend, cachePath: join(dataFolder, 'changelog-cache.json') })
  const consent = createConsentStore(join(dataFolder, 'telemetry-consent.json'))
  const versions = () => ({ appVersion, ...config.versions() })
  const telemetry = createTelemetry({
    apiKey: env.TESSELYN_POSTHOG_API_KEY,
    host: env.TESSELYN_POSTHOG_HOST,
    deviceIdPath: join(dataFolder, 'telemetry-device-id.json'),
    consent,
    versions,
    isDev: !isPackaged,
  })
  const salt = () => config.getProjectHashSalt() ?? account.salt()
  let sessionRestoreSettled = false
  let endRuns = async () => {}
  const runs = createRunReporter({
    backend,
    getProjectHashSalt: salt,
    getVersions: versions,
    isSignedIn() {
      const { status, isSigningOut } = session.getState()
      return status === 'signed-in' && !isSigningOut
    },
    sessionReady: () => local || sessionRestoreSettled,
    hasLocalProviderKey,
    withValidToken: session.withValidToken,
  })
  const feedUrl = env.TESSELYN_UPDATE_FEED_URL
  const updates = createUpdateWiring({ shell, build, local, feedUrl, backend, config, telemetry, requestReload })

  /** The backend may have opened a run although its start was cut off. */
  async function finishOpenRuns() {
    const reports = runs.activeRunIds().map((runId) => runs.finish(runId, zeroFinish('aborted')))
    await raceWithTimeout(Promise.all(reports), SETTLE_BUDGET_MS, undefined)
  }

  function takeLink(url: string) {
    const roblox = parseRobloxCallback(url)
    if (local) console.info('[auth] link ignored: there are no accounts in local mode.')
    else if (!roblox) void session.handleDeepLink(url)
    else if (roblox.status === 'linked') void account.syncIdentity()
  }

  const subscriptions: Unsubscribe[] = [
    followSignIn({
      session,
      telemetry,
      refreshAccount: () => account.getAccount({ force: true }),
      refreshConfig: config.refresh,
      endRuns: () => endRuns(),
    }),
  ]
  const followLinks = () => subscriptions.push(deepLinks.onDeepLink(takeLink))

  console.info(
    local
      ? `[stack] local mode (app version ${appVersion}): no backend calls, runs are unmetered on the user's own key.`
      : `[stack] remote mode: ${backend.baseUrl()} (app version ${appVersion}).`,
  )

  let isDisposed = false

  /** No step waits for the network, but the user may have to unlock the system's keyring before the session is read. */
  async function boot() {
    // The window is asked for first.
    await yieldToEventLoop()
    if (isDisposed) return
    step('init telemetry', telemetry.init)
    step('app_launched', () => telemetry.captureAppLaunched({ platform }))
    step('report renderer revert', updates.reportRendererRevert)
    step('init config', config.init)
    if (local) return void followLinks()
    await shell.secrets.unlock()
    if (isDisposed) return
    step('restore session', session.restore)
    sessionRestoreSettled = true
    // Before, a link would find nobody signed in.
    followLinks()
    void config.refresh()
    step('start config polling', () => subscriptions.push(startConfigPolling(shell, config.refresh)))
    step('start app updater', updates.startAppUpdater)
  }
  const booted = boot()

  return {
    mode,
    backend,
    session,
    config,
    consent,
    telemetry,
    runs,
    /** Settles when it is known whether somebody is signed in. */
    booted,

    info: (): StackInfo => ({
      mode,
      appVersion,
      isPackaged,
      apiBaseUrl: local ? null : backend.baseUrl(),
      accountsUrl,
      config: config.status(),
    }),
    getAccount: account.getAccount,
    async signIn(): Promise<AccountActionResult> {
      if (local) return { ok: false, message: LOCAL_MODE_MESSAGE }
      await booted
      return { ok: await session.startSignIn(), message: session.getState().error }
    },
    cancelSignIn: session.cancelSignIn,
    /** Has this function stop all runs when the user is no longer signed in. */
    endRunsWith(end: () => Promise<void>) {
      endRuns = end
    },
    /** The runs end first: the backend accepts a run's end only from a user who is signed in. */
    signOut: (): Promise<void> =>
      session.signOut(async () => {
        await endRuns()
        await finishOpenRuns()
      }),
    onAuthChanged: session.onStateChanged,
    startAccountPortal: (ask?: { mode: 'roblox' }) =>
      requestAccountPortal({ local, backend, openExternal, accountsUrl }, ask?.mode),
    syncIdentity: account.syncIdentity,
    submitFeedback: (input: FeedbackSubmission) => submitFeedback({ backend, local, input }),
    ...updates.operations,
    openExternalUrl: (url: string) => openHttpsUrl(url, openExternal),
    getChangelog: changelog.get,
    getOpsNotice: () => readOpsNotice(config.getFlags()),
    onOpsNotice: (tell: (notice: OpsNotice) => void) => followOpsNotice(config, tell),
    /** The project's key in a form that may leave the machine; null when it may not. */
    projectHash: (projectKey: string) => hashLocalId(salt(), projectKey),
    reportOnboarding: (report: unknown) => reportOnboarding(telemetry, report),

    async dispose(): Promise<void> {
      isDisposed = true
      for (const unsubscribe of subscriptions.splice(0)) unsubscribe()
      updates.dispose()
      await finishOpenRuns()
      await raceWithTimeout(session.dispose(), REFRESH_BUDGET_MS, undefined)
      await telemetry.shutdown()
    },
  }
}

/** All that concerns the maker's backend. Its operations answer failures with records and texts, and never throw. */
export type Stack = ReturnType<typeof buildStack>

let active: Stack | undefined

/** The service stack while there is one. Ask anew each time: it ends before the application does. */
export const getStack = (): Stack | undefined => active

export function createStack(options: StackOptions): Stack {
  active = buildStack(options)
  return active
}

export async function disposeStack(): Promise<void> {
  const stack = active
  active = undefined
  try {
    await stack?.dispose()
  } catch (error) {
    console.error('[stack] dispose failed:', error)
  }
}
