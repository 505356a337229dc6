/*
 * Turns product events, errors and run costs into analytics messages and hands them to a client
 * that is created on first need. Each of the three senders asks maySend() first, then builds its
 * message from the current id and commonProperties(), and passes it on through client.use. The
 * closure holds the shared state: the device id from init(), the user id between identifyUser and
 * clearUser, and the last aliased email. init() has to run before the first event, or that event
 * goes out under a placeholder id.
 */
import { trimmedText } from '../../../shared/outside-data.ts'
import type { RendererErrorPayload } from '../../../shared/stack.ts'
import { classifyRunError } from '../runs/error-classes.ts'
import { type AnalyticsClient, createLazyClient, createPostHogClient } from './analytics-client.ts'
import type { ConsentStore } from './consent.ts'
import { loadOrCreateDeviceId } from './device-id.ts'
import { type EventName, type PropertiesOf, sanitize } from './property-guard.ts'
import { STACK_LIMITS, scrubErrorText } from './redaction.ts'

/**
 * The device id path is read once, in init(), whereas consent and versions are asked again for
 * each message, so a change to either shows in the next one.
 */
export interface TelemetryOptions {
  /** Without a key nothing is sent, and the analytics library is never loaded. */
  apiKey?: string
  host?: string
  createClient?: typeof createPostHogClient
  deviceIdPath: string
  consent: Pick<ConsentStore, 'get'>
  /** Read anew for every event. */
  versions(): { appVersion: string; configVersion: string; promptVersion: string }
  isDev: boolean
}

/** What one finished run cost, without a word of its content. */
export interface AiGenerationSummary {
  /**
   * Groups what belongs to one run; it is sent as $ai_trace_id.
   */
  traceId: string
  sessionHash: string | null
  model: string
  provider?: string
  inputTokens: number
  outputTokens: number
  cacheReadTokens: number
  cacheCreationTokens: number
  /**
   * Null means the cost is not known. It is sent as undefined rather than 0, which would count as
   * a free run.
   */
  totalCostUsd: number | null
  latencySeconds: number
  isError: boolean
}

type UserTraits = Record<'email' | 'name' | 'username' | 'avatar_url', string | null>

type ErrorSource =
  | 'uncaught_exception'
  | 'unhandled_rejection'
  | 'render_process_gone'
  | 'child_process_gone'
  | 'agent_run_error'
  | 'renderer_reported'

/** Product events and errors, sent with the user's consent only. No operation throws. */
export function createTelemetry(options: TelemetryOptions) {
  const { apiKey = '', host, createClient = createPostHogClient, deviceIdPath, consent, versions, isDev } = options
  const client = createLazyClient(() => createClient(apiKey, host))
  // Stays undefined without an API key and until init() has run.
  let deviceId: string | undefined
  let userId: string | undefined
  let aliasedEmail = ''

  /** Asked at each call: nothing is queued while consent is off. */
  const maySend = () => apiKey !== '' && consent.get().operationalTelemetry
  // A signed-in user wins over the device. The literal at the end is used when an event comes
  // before init() and no user is known.
  const currentId = () => userId ?? deviceId ?? 'unresolved-device'

  function commonProperties() {
    const { appVersion, configVersion, promptVersion } = versions()
    const environment = isDev ? 'dev' : 'production'
    return { app_version: appVersion, config_version: configVersion, prompt_version: promptVersion, environment }
  }

  // Takes the event name first and the properties later, so the returned object can bind one
  // sender per event while consent is still asked at the time of the call. A property given by the
  // caller replaces a common one of the same name, and sanitize() sees the merged set.
  const capturing =
    <Event extends EventName>(event: Event) =>
    (given: PropertiesOf<Event> = {}): void => {
      if (!maySend()) return
      // Built before the client is asked, so a sign-in or sign-out that follows cannot change
      // whose event this is.
      const message = {
        distinctId: currentId(),
        event,
        properties: sanitize(event, { ...commonProperties(), ...given }),
      }
      client.use(`capture(${event})`, (analytics) => analytics.capture(message))
    }

  function captureError(source: ErrorSource, { message, name = 'Error', stack }: RendererErrorPayload): void {
    if (!maySend()) return
    // A fresh error carries just the scrubbed texts, so no other field of the reported one can
    // travel along.
    const error = new Error(scrubErrorText(message))
    error.name = scrubErrorText(name)
    // Without a reported stack the new error's own is used, which already holds the scrubbed
    // message. Stacks are scrubbed under their own limits.
    error.stack = scrubErrorText(stack ?? error.stack ?? '', STACK_LIMITS)
    // The kind is worked out from the raw message, because scrubbing may remove the words it
    // depends on. The raw text itself is not sent.
    const properties = { source, error_kind: classifyRunError(message), ...commonProperties() }
    const details = { distinctId: currentId(), properties }
    client.use(`error capture (${source})`, (analytics) => analytics.captureException(error, details))
  }

  function identifyUser(distinctId: string, traits: UserTraits): void {
    const wasAnonymous = userId === undefined
    // Stored before consent is asked, so that events sent after a later opt-in carry the user's
    // id.
    userId = distinctId
    if (!maySend()) return
    const send = (call: (analytics: AnalyticsClient) => void) => client.use('identifyUser', call)
    const alias = (alias: string) => send((analytics) => analytics.alias({ distinctId, alias }))

    // Joins what was sent under the device id to the user. This happens on the step from no user
    // to a user, not when identifyUser is repeated.
    if (wasAnonymous && deviceId) alias(deviceId)
    // Lower case keeps two spellings of one email from being aliased twice.
    const email = trimmedText(traits.email).toLowerCase()
    if (email && email !== aliasedEmail) {
      aliasedEmail = email
      alias(email)
    }
    // Empty traits are dropped, since $set would overwrite a stored value with nothing. If none is
    // left, $set is omitted altogether.
    const person = Object.entries(traits)
      .map(([name, value]) => [name, trimmedText(value)])
      .filter(([, value]) => value)
    const properties = { ...commonProperties(), ...(person.length > 0 && { $set: Object.fromEntries(person) }) }
    send((analytics) => analytics.identify({ distinctId, properties }))
  }

  return {
    init(): void {
      // Without a key the id file is neither read nor created.
      if (apiKey) deviceId = loadOrCreateDeviceId(deviceIdPath)
    },
    identifyUser,
    clearUser(): void {
      // Later events fall back to the device id, and the next identifyUser counts as a new
      // sign-in.
      userId = undefined
    },
    shutdown: client.shutdown,

    captureAppLaunched: capturing('app_launched'),
    captureSignedIn: capturing('signed_in'),
    captureSignedOut: capturing('signed_out'),
    captureStudioConnected: capturing('studio_connected'),
    captureStudioConnectFailed: capturing('studio_connect_failed'),
    captureFirstRunCompleted: capturing('first_run_completed'),
    captureUpdateApplied: capturing('update_applied'),
    captureUpdateReverted: capturing('update_reverted'),
    captureChatCreated: capturing('chat_created'),
    captureOnboardingStarted: capturing('onboarding_started'),
    captureOnboardingStepCompleted: capturing('onboarding_step_completed'),
    captureOnboardingSkipped: capturing('onboarding_skipped'),
    captureOnboardingCompleted: capturing('onboarding_completed'),
    captureRunStarted: capturing('run_started'),
    captureRunFinished: capturing('run_finished'),
    captureReviewRequested: capturing('review_requested'),
    captureReviewResolved: capturing('review_resolved'),
    captureSkillActivated: capturing('skill_activated'),
    capturePlaytestStarted: capturing('playtest_started'),
    capturePlaytestStopped: capturing('playtest_stopped'),
    capturePermissionPolicyChanged: capturing('permission_policy_changed'),

    // Maps the summary to the property names PostHog expects for AI generations, then takes the
    // same path as any other event, consent and sanitize() included.
    captureAiGeneration: (summary: AiGenerationSummary) =>
      capturing('$ai_generation')({
        $ai_trace_id: summary.traceId,
        $ai_session_id: summary.sessionHash,
        $ai_span_name: 'agent_run',
        $ai_model: summary.model,
        $ai_provider: summary.provider ?? 'openrouter',
        $ai_input_tokens: summary.inputTokens,
        $ai_output_tokens: summary.outputTokens,
        $ai_cache_read_input_tokens: summary.cacheReadTokens,
        $ai_cache_creation_input_tokens: summary.cacheCreationTokens,
        $ai_total_cost_usd: summary.totalCostUsd ?? undefined,
        $ai_latency: summary.latencySeconds,
        $ai_is_error: summary.isError,
      }),
    captureError,
    // The source is fixed here, so a report from the page cannot pass for a main-process error.
    captureRendererError: (report: RendererErrorPayload) => captureError('renderer_reported', report),
  }
}

export type Telemetry = ReturnType<typeof createTelemetry>
