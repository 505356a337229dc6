import { isFiniteNumber, isRecord } from '../../shared/outside-data.ts'
import { sleep as realSleep } from '../../shared/timing.ts'

export const LOCAL_MODE_MESSAGE = 'Orvane is running in local mode, so accounts are unavailable.'

const DEFAULT_TIMEOUT_MS = 15_000
const DEFAULT_RETRIES = 2
const BACKOFF_BASE_MS = 250
const MAX_BACKOFF_MS = 4000
const MAX_RETRY_AFTER_WAIT_MS = 10_000
const RETRY_AFTER_JITTER_MS = 500

/** The server's error body, whole, or the client's own code and message. */
export interface BackendError {
  code: string
  message: string
  [field: string]: unknown
}

export interface BackendFailure {
  ok: false
  /** 0 when no response was read. */
  status: number
  error: BackendError
  offline: boolean
  /** The error's message is the backend's own, written for the user. */
  hasReason?: true
  /** The backend refused this attempt, but may have carried out an earlier one whose answer was lost. */
  mayBeDone?: true
}

/** The outcome of a request to the maker's backend. It never throws. */
export type BackendResult =
  { ok: true; status: number; data?: unknown; etag?: string } | { ok: 'not-modified'; status: 304 } | BackendFailure

export interface BackendRequestOptions {
  /** Sends the session's token, unless false. */
  auth?: boolean
  /** Further attempts after the first. */
  retries?: number
  /** For one attempt, until its body is read. */
  timeoutMs?: number
  etag?: string
  signal?: AbortSignal
}

export interface BackendClient {
  baseUrl(): string
  get(path: string, options?: BackendRequestOptions): Promise<BackendResult>
  post(path: string, body: unknown, options?: BackendRequestOptions): Promise<BackendResult>
}

export interface BackendClientOptions {
  baseUrl: string
  appVersion: string
  getToken(): Promise<string | null>
  onUnauthorized?(): void
  fetchImpl?: typeof fetch
  sleep?: typeof realSleep
}

export const withoutTrailingSlashes = (url: string): string => url.replace(/\/+$/, '')

export const isOffline = (result: BackendResult): boolean => result.ok === false && result.offline

/** The backend has answered that it does not carry the request out. */
export const isRefusal = ({ status }: BackendResult): boolean => status >= 400 && status < 500

const unreachable = (message: string): BackendFailure => ({
  ok: false,
  status: 0,
  error: { code: 'upstream_unavailable', message },
  offline: true,
})

function defaultErrorFor(status: number): BackendError {
  if (status === 401) return { code: 'unauthorized', message: 'Sign in to continue.' }
  if (status === 429) return { code: 'rate_limited', message: 'Too many requests.' }
  if (status >= 500) return { code: 'upstream_unavailable', message: 'The service is unavailable.' }
  return { code: 'invalid_request', message: 'The request was rejected.' }
}

const isBackendError = (body: unknown): body is BackendError =>
  isRecord(body) && typeof body.code === 'string' && typeof body.message === 'string'

/** Rejects only when the body of a success cannot be read. */
async function resultOf(response: Response): Promise<BackendResult> {
  const { status } = response
  if (status === 304) return { ok: 'not-modified', status }
  if (!response.ok) {
    const body = await response.json().catch(() => undefined)
    const failure = { ok: false, status, offline: false } as const
    return isBackendError(body)
      ? { ...failure, error: body, hasReason: true }
      : { ...failure, error: defaultErrorFor(status) }
  }
  const text = await response.text()
  const etag = response.headers.get('etag')
  try {
    return { ok: true, status, ...(text && { data: JSON.parse(text) }), ...(etag && { etag }) }
  } catch {
    const error = { code: 'internal', message: 'The server sent a response we could not read.' }
    return { ok: false, status, error, offline: false }
  }
}

/** How long to wait before attempt number `attempt`; undefined when this failure is final. */
function retryWaitMs({ status, offline, error }: BackendFailure, attempt: number): number | undefined {
  if (!offline && status !== 429 && status < 500) return undefined
  const advisedMs = status === 429 && isFiniteNumber(error.retry_after_ms) ? error.retry_after_ms : 0
  if (advisedMs > MAX_RETRY_AFTER_WAIT_MS) return undefined
  const backoffMs = Math.random() * Math.min(MAX_BACKOFF_MS, BACKOFF_BASE_MS * 2 ** (attempt - 1))
  return Math.max(backoffMs, advisedMs > 0 ? advisedMs + Math.random() * RETRY_AFTER_JITTER_MS : 0)
}

/** Rejects when the signal aborts, so that a cancelled request does not wait for a token refresh. */
function unlessAborted<Value>(promise: Promise<Value>, signal: AbortSignal): Promise<Value> {
  return new Promise((resolve, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true })
    promise.then(resolve, reject)
  })
}

export function createBackendClient(options: BackendClientOptions): BackendClient {
  const { appVersion, getToken, onUnauthorized, fetchImpl = fetch, sleep = realSleep } = options
  const baseUrl = withoutTrailingSlashes(options.baseUrl)

  async function send(method: string, path: string, body: unknown, request: BackendRequestOptions) {
    const { auth = true, timeoutMs = DEFAULT_TIMEOUT_MS, etag, signal } = request
    const attempt = new AbortController()
    const abort = () => attempt.abort()
    signal?.addEventListener('abort', abort)
    let timer: NodeJS.Timeout | undefined
    try {
      const token = auth ? await unlessAborted(getToken(), attempt.signal) : null
      timer = setTimeout(abort, timeoutMs)
      const response = await fetchImpl(`${baseUrl}${path.startsWith('/') ? '' : '/'}${path}`, {
        method,
        body: JSON.stringify(body),
        signal: attempt.signal,
        headers: {
          accept: 'application/json',
          'x-tesselyn-app-version': appVersion,
          ...(body !== undefined && { 'content-type': 'application/json' }),
          ...(etag && { 'if-none-match': etag }),
          ...(token && { authorization: `Bearer ${token}` }),
        },
      })
      return await resultOf(response)
    } catch {
      if (signal?.aborted) return unreachable('Cancelled.')
      return unreachable(attempt.signal.aborted ? 'The request timed out.' : 'Could not reach the service.')
    } finally {
      clearTimeout(timer)
      signal?.removeEventListener('abort', abort)
    }
  }

  async function request(method: string, path: string, body: unknown, options: BackendRequestOptions = {}) {
    const { retries = DEFAULT_RETRIES, signal } = options
    let result: BackendResult = unreachable('Request was never attempted.')
    let mayBeDone: true | undefined
    for (let attempt = 0; attempt <= retries; attempt += 1) {
      if (signal?.aborted) return unreachable('Cancelled.')
      result = await send(method, path, body, options)
      if (result.status === 401) onUnauthorized?.()
      const waitMs = result.ok === false && attempt < retries ? retryWaitMs(result, attempt + 1) : undefined
      if (waitMs === undefined) break
      if (!isRefusal(result)) mayBeDone = true
      await sleep(waitMs, signal)
    }
    return result.ok === false && isRefusal(result) && mayBeDone ? { ...result, mayBeDone } : result
  }

  return {
    baseUrl: () => baseUrl,
    get: (path, options) => request('GET', path, undefined, options),
    post: (path, body, options) => request('POST', path, body, options),
  }
}

/** The backend of local mode. Every request fails as if the backend were out of reach. */
export function localOnlyBackend(): BackendClient {
  const refuse = async () => unreachable(LOCAL_MODE_MESSAGE)
  return { baseUrl: () => '', get: refuse, post: refuse }
}
