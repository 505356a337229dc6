/** Records of the service stack: sign-in, account, consent, notices, updates. */

export interface AuthUser {
  user_id: string
  roblox_user_id: string | null
  email: string | null
  display_name: string | null
  username: string | null
  avatar_url: string | null
}

export interface AuthState {
  status: 'signed-out' | 'signing-in' | 'signed-in'
  /** The runs are being ended, which only works while the user is signed in. */
  isSigningOut?: boolean
  user: AuthUser | null
  /** The session ends with this launch, because it could not be stored safely. */
  ephemeral: boolean
  error: string | null
}

export interface ConfigStatus {
  source: string
  configVersion: string
  promptVersion: string
  lastFetchAtMs: number | null
  lastErrorAtMs: number | null
  lastError: string | null
  refreshing: boolean
  pendingVersion: string | null
}

export interface StackInfo {
  /** "local" when no backend is configured. */
  mode: 'remote' | 'local'
  appVersion: string
  isPackaged: boolean
  apiBaseUrl: string | null
  accountsUrl: string
  config: ConfigStatus
}

/** The account as the backend last sent it. */
export interface MeRecord {
  user: AuthUser
  project_hash_salt?: string
  server_time_ms: number
  early_access?: boolean
  [field: string]: unknown
}

export interface AccountSnapshot {
  signedIn: boolean
  fresh: boolean
  stale: boolean
  offline: boolean
  fetchedAtMs: number | null
  me: MeRecord | null
  message: string | null
  authRequired?: true
}

export interface AccountActionResult {
  ok: boolean
  message: string | null
}

export interface ActionResult {
  ok: boolean
  reason: string | null
}

export interface ConsentState {
  operationalTelemetry: boolean
  shareTranscripts: boolean
}

export interface FeedbackSubmission {
  rating: 'up' | 'down' | null
  message?: string
  transcript: string | null
  model: string | null
}

export interface RendererUpdateStatus {
  state: 'idle' | 'downloading' | 'ready' | 'applying' | 'reverted' | 'error'
  bundleVersion: string | null
  error: string | null
}

export interface AppUpdateStatus {
  state: 'idle' | 'checking' | 'available' | 'downloading' | 'ready' | 'error'
  version: string | null
  percent: number | null
  error: string | null
  downloadUrl: string | null
  restartToUpdate: boolean
}

/** No update of the application is known. */
export const idleStatus = (): AppUpdateStatus => ({
  state: 'idle',
  version: null,
  percent: null,
  error: null,
  downloadUrl: null,
  restartToUpdate: false,
})

export interface UpdateStatuses {
  renderer: RendererUpdateStatus
  app: AppUpdateStatus
}

export interface RendererApplyResult {
  applied: boolean
  reason: string | null
}

export interface UpdateCheckResult {
  statuses: UpdateStatuses
  /** One sentence for the user. */
  message: string
}

export interface OpsBanner {
  id: string
  text: string
  level: 'info' | 'warning' | 'critical'
  link_url: string | null
  link_label: string | null
}

export interface OpsNotice {
  banner: OpsBanner | null
  maintenance: boolean
  disabledModels: string[]
}

export interface ChangelogEntry {
  id: string
  target: 'app' | 'server' | 'both'
  version: string
  title: string
  body: string
  published_at_ms: number
}

export interface ChangelogSnapshot {
  entries: ChangelogEntry[]
  fetchedAtMs: number | null
  stale: boolean
}

export interface OnboardingReport {
  action: 'started' | 'step_completed' | 'skipped' | 'completed'
  step?: string
}

export interface RendererErrorPayload {
  message: string
  stack?: string
  name?: string
}
