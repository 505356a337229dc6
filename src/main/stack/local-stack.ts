/*
 * Builds a stack that answers every account, update and feedback call on the spot with fixed
 * values or refusals. On creation it resolves the environment, takes over deep links and reports a
 * reverted renderer bundle. A few members still do real work: consent is stored under the user
 * data folder, a mounted renderer is marked, and https links are opened. Only the deep link
 * handler has to be released, through `dispose`.
 */
import { join } from 'node:path'
import { setIncludeDevOnlyModels } from '../../shared/models.ts'
import type { AccountSnapshot, AuthState, UpdateStatuses } from '../../shared/stack.ts'
import { localOnlyBackend } from './backend.ts'
import { readOpsNotice } from './config/ops-notice.ts'
import { bundledConfig } from './config/remote-config.ts'
import { openHttpsUrl } from './open-external.ts'
import type { Stack, StackOptions } from './stack.ts'
import { resolveStackEnv } from './stack-env.ts'
import { createConsentStore } from './telemetry/consent.ts'
import { markRendererMounted, takeRevertNotice } from './updates/boot-guard.ts'
import { rendererLayout } from './updates/page-bundles.ts'

const LOCAL_MODE_MESSAGE = 'Orvane is running in local mode, so accounts are unavailable.'

const SIGNED_OUT: AuthState = { status: 'signed-out', user: null, ephemeral: false, error: null }

const NO_ACCOUNT: AccountSnapshot = {
  signedIn: false,
  fresh: false,
  stale: false,
  offline: true,
  fetchedAtMs: null,
  me: null,
  message: LOCAL_MODE_MESSAGE,
}

const NO_UPDATES: UpdateStatuses = {
  renderer: { state: 'idle', bundleVersion: null, error: null },
  app: { state: 'idle', version: null, percent: null, error: null, downloadUrl: null, restartToUpdate: false },
}

/**
 * Shared by the account actions, which resolve with a refusal instead of rejecting, so callers can
 * show the message.
 */
const refused = { ok: false, message: LOCAL_MODE_MESSAGE }
/**
 * The state behind these subscriptions is constant, so the listener is dropped and the returned
 * unsubscribe has nothing to undo.
 */
const neverTells = () => () => {}

/** The stack without a backend: nobody signs in, and runs go over the user's own key, unmetered. */
export function createLocalStack({ shell, deepLinks, openExternal, env }: StackOptions): Stack {
  const { isPackaged, version } = shell.app
  const userData = shell.app.folder('userData')
  const layout = rendererLayout(userData)
  const endpoints = resolveStackEnv({ env, isPackaged })

  setIncludeDevOnlyModels(!isPackaged)
  console.info(
    `[stack] local mode (app version ${version}): no backend calls, runs are unmetered on the user's own key.`,
  )
  // The variable has no other effect here: `info` reports a null `apiBaseUrl` even when it is set.
  if (endpoints.TESSELYN_API_BASE_URL) {
    console.warn('[stack] TESSELYN_API_BASE_URL is set, but this version of Orvane cannot use a backend.')
  }
  // Incoming links are still consumed, so that each leaves a line in the log. The returned
  // function ends this and is kept for `dispose`.
  const ignoreLinks = deepLinks.onDeepLink(() =>
    console.info('[auth] link ignored: there are no accounts in local mode.'),
  )
  const reverted = takeRevertNotice(layout)
  if (reverted) {
    console.error(`[stack] renderer bundle ${reverted.bundleVersion} was reverted after repeated boot failures.`)
  }

  return {
    mode: 'local',
    backend: localOnlyBackend(LOCAL_MODE_MESSAGE),
    session: { getState: () => SIGNED_OUT },
    config: bundledConfig,
    consent: createConsentStore(join(userData, 'telemetry-consent.json')),

    // Trailing slashes are cut from the accounts address, so `host//` becomes `host`; when it is
    // unset, the result is an empty text.
    info: () => ({
      mode: 'local',
      appVersion: version,
      isPackaged,
      apiBaseUrl: null,
      accountsUrl: endpoints.TESSELYN_ACCOUNTS_URL?.replace(/\/+$/, '') ?? '',
      config: bundledConfig.status(),
    }),
    getAccount: async () => NO_ACCOUNT,
    signIn: async () => refused,
    cancelSignIn: () => {},
    signOut: async () => {},
    startAccountPortal: async () => refused,
    syncIdentity: async () => ({ ...refused, me: null }),
    submitFeedback: async () => ({ ok: false, message: 'Feedback needs an account. Sign in to send it.' }),
    getChangelog: async () => ({ entries: [], fetchedAtMs: null, stale: true }),
    // The bundled flags are empty, so this gives no banner, no maintenance and no disabled models.
    getOpsNotice: () => readOpsNotice(bundledConfig.getFlags()),
    updateStatuses: () => NO_UPDATES,
    checkForUpdates: async () => ({ statuses: NO_UPDATES, message: 'Updates are unavailable in local mode.' }),
    applyRendererUpdate: async () => ({ applied: false, reason: 'Renderer updates are unavailable in this build.' }),
    restartToUpdate: async () => ({ ok: false, reason: 'App updates are unavailable in this build.' }),
    // Inside the arrow the name means the imported function, not this member, so there is no
    // recursion. It gets the same layout as `takeRevertNotice` above.
    markRendererMounted: () => markRendererMounted(layout),
    openExternalUrl: (url) => openHttpsUrl(url, openExternal),
    projectHash: () => null,
    reportOnboarding: () => {},

    onAuthChanged: neverTells,
    onOpsNotice: neverTells,
    onUpdateStatus: neverTells,
    dispose: async () => ignoreLinks(),
  }
}
