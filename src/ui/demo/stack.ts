/*
 * Plays the account, update and notice backend for the demo page. `installMockStack` looks up the
 * scenario named by the address, builds one user, account and update status from it, and registers
 * a handler for each channel through `answer`. The handlers close over those values, so the
 * answers agree with each other. The sign-in state is the one value that changes afterwards:
 * signing out replaces it and pushes the new state to the page.
 */
import type {
  AccountSnapshot,
  AppUpdateStatus,
  AuthState,
  AuthUser,
  ChangelogSnapshot,
  ConsentState,
  OpsNotice,
  UpdateStatuses,
} from '../../shared/stack.ts'
import { idleStatus } from '../../shared/stack.ts'
import { DEMO_PLAYER, type DemoSettings } from './address.ts'
import type { Family, PageHandlers, PageWire } from './page-wire.ts'
import avatar from './pictures/avatar.webp?inline'

const HOUR_MS = 3_600_000
const PRODUCT_URL = 'https://orvane.example'

/** What the application's own version and its updater say, by scenario. */
const STACK_SCENARIOS = new Map<string | null, { version: string; app: AppUpdateStatus }>([
  ['account', { version: '0.0.0-mock', app: idleStatus() }],
  ['signed-out', { version: '0.0.0-mock', app: idleStatus() }],
  [
    'app-update',
    {
      version: '0.1.0',
      app: { ...idleStatus(), state: 'available', version: '0.2.0', downloadUrl: `${PRODUCT_URL}/download` },
    },
  ],
  [
    'app-restart',
    {
      version: '0.1.0',
      app: { ...idleStatus(), state: 'ready', version: '0.2.0', percent: 100, restartToUpdate: true },
    },
  ],
])

/**
 * The answer to `stack:getConsent`, and the base over which `stack:setConsent` lays its patch: `{
 * shareTranscripts: true }` comes back with `operationalTelemetry` still true.
 */
const CONSENT: ConsentState = { operationalTelemetry: true, shareTranscripts: false }
const DONE = { ok: true, message: null }

/** Answers the channels of accounts, updates and notices if the address asks for them, and returns the update statuses. */
export function installMockStack({ stack, userName, banner }: DemoSettings, { answer, push }: PageWire) {
  // The map has no `null` key, so an address without a stack scenario, or with an unknown one,
  // finds nothing. The function then registers no handler and returns `undefined`, which callers
  // must expect.
  const scenario = STACK_SCENARIOS.get(stack)
  if (!scenario) return undefined

  // One reading of the clock serves as both server time and fetch time, so the two cannot differ.
  const loadedAt = Date.now()
  const user: AuthUser = {
    user_id: 'user_mock',
    roblox_user_id: '12345678',
    email: 'robin@example.com',
    display_name: userName,
    username: DEMO_PLAYER,
    avatar_url: avatar,
  }
  const me = { user, project_hash_salt: 'sample', server_time_ms: loadedAt }
  // Only `signed-out` starts without a user; both update scenarios are signed in as well.
  const isSignedIn = stack !== 'signed-out'
  const account: AccountSnapshot = {
    signedIn: isSignedIn,
    fresh: isSignedIn,
    stale: false,
    offline: false,
    fetchedAtMs: isSignedIn ? loadedAt : null,
    me: isSignedIn ? me : null,
    message: null,
  }
  // Serves twice: as the base of the signed-in state and as the state that `stack:signOut` goes
  // back to.
  const signedOut: AuthState = { status: 'signed-out', user: null, ephemeral: false, error: null }
  let auth: AuthState = isSignedIn ? { ...signedOut, status: 'signed-in', user } : signedOut
  // The same object answers `stack:getUpdateStatus`, feeds the message of `stack:checkForUpdates`
  // and is returned to the caller, so all three report the same version.
  const updates: UpdateStatuses = {
    renderer: { state: 'idle', bundleVersion: null, error: null },
    app: scenario.app,
  }

  const handlers: PageHandlers<Family<'stack' | 'updates'>> = {
    'stack:getInfo': () => ({
      mode: 'remote',
      appVersion: scenario.version,
      isPackaged: false,
      apiBaseUrl: 'https://api.orvane.test',
      accountsUrl: 'https://accounts.orvane.test',
      config: {
        source: 'bundled',
        configVersion: '0',
        promptVersion: '0',
        lastFetchAtMs: null,
        lastErrorAtMs: null,
        lastError: null,
        refreshing: false,
        pendingVersion: null,
      },
    }),
    'stack:getAuthState': () => auth,
    'stack:signIn': () => DONE,
    'stack:cancelSignIn': () => {},
    'stack:signOut'() {
      // Assigned before the push, so a listener that asks for `stack:getAuthState` in response
      // already reads the signed-out state.
      auth = signedOut
      push('stack:authChanged', auth)
    },
    'stack:startAccountPortal': () => DONE,
    'stack:syncIdentity': () => ({ ...DONE, me }),
    'stack:submitFeedback': () => DONE,
    'stack:getAccount': () => account,
    'stack:getConsent': () => CONSENT,
    'stack:setConsent': (patch) => ({ ...CONSENT, ...patch }),
    'stack:getUpdateStatus': () => updates,
    'stack:reportRendererError': () => {},
    'stack:reportOnboarding': () => {},
    'stack:setBusy': () => {},
    'updates:rendererMounted': () => {},
    'stack:applyRendererUpdate': () => ({ applied: false, reason: null }),
    'stack:openExternalUrl'(url) {
      if (!url.startsWith('https://')) return { ok: false, reason: 'Only https links can be opened.' }
      // With `noopener`, `window.open` returns null even when it succeeds, so its result says
      // nothing and the answer is `ok` either way.
      window.open(url, '_blank', 'noopener,noreferrer')
      return { ok: true, reason: null }
    },
    'stack:restartToUpdate': () => ({ ok: false, reason: 'Restart is not available in preview.' }),
    'stack:checkForUpdates': () => ({
      statuses: updates,
      message:
        updates.app.state === 'available'
          ? `Version ${updates.app.version} is available. Use the chip to download.`
          : 'No updates in preview.',
    }),
    'stack:getChangelog': changelog,
    'stack:getOpsNotice': () => noticeOf(banner),
  }
  answer(handlers)
  return updates
}

/**
 * Any level but the three known ones, `null` included, gives a notice without a banner. `info`
 * gives one with the id `mock-info`.
 */
function noticeOf(level: string | null): OpsNotice {
  const isLevel = level === 'info' || level === 'warning' || level === 'critical'
  // Testing the stored `isLevel` also narrows `level` from string to the three literals, which the
  // banner's type needs.
  const banner = isLevel
    ? {
        id: `mock-${level}`,
        text: 'Searches in the asset library are slow right now. We are working on it.',
        level,
        link_url: PRODUCT_URL,
        link_label: 'Status',
      }
    : null
  return { banner, maintenance: false, disabledModels: [] }
}

/**
 * Dates are counted back from the moment of the request, so the entries keep their age whenever
 * the demo is opened: one hour for the newer, 144 hours or six days for the older.
 */
function changelog(): ChangelogSnapshot {
  const fetchedAtMs = Date.now()
  return {
    entries: [
      {
        id: 'cl_2',
        target: 'app',
        version: '0.1.34',
        title: 'Playtests you can watch',
        body: '- The agent shows a short clip of what it tried in Play.\n- Undo now takes back every script that a message changed.',
        published_at_ms: fetchedAtMs - HOUR_MS,
      },
      {
        id: 'cl_1',
        target: 'app',
        version: '0.1.33',
        title: 'Plans before big builds',
        body: 'Ask for something large and the agent plans it with you first.\n- Turn plan mode on with the button beside the composer.',
        published_at_ms: fetchedAtMs - 144 * HOUR_MS,
      },
    ],
    fetchedAtMs,
    stale: false,
  }
}
