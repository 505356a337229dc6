import type { Unsubscribe } from '../../../platform/shell.ts'
import { RUN_REFUSED } from '../../../shared/agent-events.ts'
import { fieldsOf } from '../../../shared/outside-data.ts'
import { MODEL_NEEDS_UPDATE, SERVICE_UNREACHABLE, SIGN_IN_TO_RUN, STARTING_UP } from '../../../shared/run-failures.ts'
import { sleep } from '../../../shared/timing.ts'
import type { SessionManager } from '../account/session-manager.ts'
import { type BackendClient, type BackendFailure, type BackendResult, isRefusal } from '../backend.ts'
import { defaultReadKeyUsageMicro, startHeartbeat } from './heartbeat.ts'
import {
  buildRunFinishBody,
  buildRunStartBody,
  type MeteredRoute,
  type RunFinishInput,
  type RunStartInput,
  type RunStartResult,
  resolveRoute,
  type Versions,
  zeroFinish,
} from './run-records.ts'

/** The wait before each attempt to finish a run. */
const FINISH_WAITS_MS = [0, 1000, 3000]
/** A backend that does not send `limited_by` marks its cap on open runs with this wait. */
const OPEN_RUNS_RETRY_AFTER_MS = 30_000

export interface RunReporterOptions {
  backend: BackendClient
  getProjectHashSalt(): string | null
  getVersions(): Versions
  isSignedIn(): boolean
  /** False while the stored session is still being restored. */
  sessionReady(): boolean
  hasLocalProviderKey(): Promise<boolean>
  /** Sends a request once more when the backend refuses the session's token. */
  withValidToken: SessionManager['withValidToken']
  readKeyUsageMicro?: typeof defaultReadKeyUsageMicro
}

const runPath = (runId: string, step: string) => `/runs/${encodeURIComponent(runId)}/${step}`

/** A run that the backend does not know may still be about to open there. */
const isRetryable = (answer: BackendResult) =>
  answer.ok === false &&
  (answer.status >= 500 || [404, 429].includes(answer.status) || answer.error.code === 'upstream_unavailable')

const messageOf = ({ error, hasReason }: BackendFailure) => (hasReason ? RUN_REFUSED : '') + error.message

/** The result of a start that the backend refused for a reason that is known here. */
function refusalFor(failure: BackendFailure): RunStartResult | undefined {
  const { code, retry_after_ms, limited_by } = failure.error
  const message = messageOf(failure)
  switch (code) {
    case 'forbidden':
      return { ok: false, reason: 'refused', message }
    case 'invalid_request':
      return { ok: false, reason: 'unsupported', message }
    case 'rate_limited': {
      const retryAfterMs = typeof retry_after_ms === 'number' ? retry_after_ms : null
      const isCapped = limited_by === 'open_runs' || retryAfterMs === OPEN_RUNS_RETRY_AFTER_MS
      return { ok: false, reason: 'rate_limited', message, retryAfterMs, ...(isCapped && { openRuns: true }) }
    }
    default:
      return undefined
  }
}

/** Opens metered runs at the backend and finishes each once. No operation rejects. */
export function createRunReporter(options: RunReporterOptions) {
  const { backend, isSignedIn, readKeyUsageMicro = defaultReadKeyUsageMicro } = options
  /** Runs that may be open at the backend, from the request for their start on: its answer may get lost. */
  const open = new Map<string, { stopHeartbeat?: Unsubscribe; finishing?: Promise<void> }>()

  /** A user who is signed out can still run on a key of their own. */
  async function unmeteredOr(failure: RunStartResult, runId: string, message: string): Promise<RunStartResult> {
    if (isSignedIn() || !(await options.hasLocalProviderKey())) return failure
    console.warn(`[runs] ${message} Falling back to the local OpenRouter key, unmetered.`)
    return { ok: 'unmetered', runId, message }
  }

  const heartbeatOf = (runId: string, { baseUrl, authToken }: MeteredRoute) =>
    startHeartbeat({
      readSpendMicro: () => readKeyUsageMicro(baseUrl, authToken),
      postProgress: async () => (await backend.post(runPath(runId, 'progress'), {}, { retries: 0 })).ok === true,
    })

  function accept(runId: string, answer: unknown): RunStartResult {
    if (fieldsOf(answer).idempotent_replay === true) console.info(`[runs] run ${runId} was open already.`)
    const route = resolveRoute(answer)
    open.get(runId)?.stopHeartbeat?.()
    open.set(runId, route.ok && route.provider === 'openrouter' ? { stopHeartbeat: heartbeatOf(runId, route) } : {})
    if (route.ok) return { ...route, runId }

    console.warn(`[runs] run ${runId} has no usable route: ${route.error}`)
    void finish(runId, zeroFinish('error'))
    return { ok: false, reason: 'unsupported', message: MODEL_NEEDS_UPDATE }
  }

  async function start(input: RunStartInput): Promise<RunStartResult> {
    const { runId, signal } = input
    const offline = (message: string): RunStartResult => ({ ok: false, reason: 'offline', message })
    const signedOut: RunStartResult = { ok: false, reason: 'signed_out', message: SIGN_IN_TO_RUN }
    if (!options.sessionReady()) return offline(STARTING_UP)
    if (!isSignedIn()) return unmeteredOr(signedOut, runId, 'Not signed in, so this run cannot be metered.')

    let mayBeOpen = open.has(runId)
    if (!mayBeOpen) open.set(runId, {})
    const body = buildRunStartBody(input, options.getProjectHashSalt(), options.getVersions())
    const answer = await options.withValidToken(async () => {
      const answer = await backend.post('/runs/start', body, { signal })
      mayBeOpen ||= !isRefusal(answer) || (answer.ok === false && answer.mayBeDone === true)
      return answer
    })
    if (!mayBeOpen) open.delete(runId)
    if (answer.ok === true) return accept(runId, answer.data)
    if (answer.ok === 'not-modified') {
      return unmeteredOr(
        offline(SERVICE_UNREACHABLE),
        runId,
        'The service sent an unusable response to the run request.',
      )
    }
    const { error } = answer
    // A user whose session could not be renewed just now is still signed in.
    if (error.code === 'unauthorized') return isSignedIn() ? offline(SERVICE_UNREACHABLE) : signedOut
    const refusal = refusalFor(answer)
    if (refusal) return refusal
    if (!answer.offline) console.warn(`[runs] Unexpected /runs/start refusal: ${error.code}.`)
    return unmeteredOr(offline(messageOf(answer)), runId, 'Could not reach the service to start a metered run.')
  }

  async function postFinish(runId: string, input: RunFinishInput): Promise<void> {
    const body = buildRunFinishBody(input)
    for (const waitMs of FINISH_WAITS_MS) {
      await sleep(waitMs)
      const answer = await options.withValidToken(() => backend.post(runPath(runId, 'finish'), body, { retries: 0 }))
      if (answer.ok === true) return console.info(`[runs] run ${runId} settled (${input.outcome}).`)
      if (isRetryable(answer)) continue
      console.warn(`[runs] the finish of run ${runId} was refused: ${answer.ok ? answer.status : answer.error.code}`)
      break
    }
    console.warn(`[runs] the finish of run ${runId} never landed; the backend settles the run on its own.`)
  }

  /** Settles when the backend knows, or was told in vain. Only the first call for a run counts. */
  async function finish(runId: string, input: RunFinishInput): Promise<void> {
    const run = open.get(runId)
    if (!run) return
    run.stopHeartbeat?.()
    run.finishing ??= postFinish(runId, input).finally(() => open.delete(runId))
    await run.finishing
  }

  return { start, finish, activeRunIds: () => [...open.keys()] }
}
