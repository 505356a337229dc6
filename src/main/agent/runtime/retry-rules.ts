/** Which failures of a query pass by themselves, and how long to wait for that. */
import { clamp } from '../../../shared/numbers.ts'
import { PROGRAM_ENDED } from '../../../shared/run-failures.ts'

const TRANSIENT_HTTP_FAILURE =
  /API Error: *(5\d\d|429)\b|overloaded|rate_limit|server_error|api_error|Error 1102|Worker exceeded resource limits/i
const PERMANENT_HTTP_FAILURE =
  /API Error: *4(?!29)\d\d\b|insufficient.?credit|no_entitlement|invalid.?api.?key|unauthorized|forbidden|prompt is too long|context.?length|request_too_large/i

const TRANSIENT_NETWORK_ERROR =
  /ENOTFOUND|ENETUNREACH|ECONNREFUSED|ECONNRESET|ETIMEDOUT|EAI_AGAIN|EPIPE|UND_ERR_|fetch failed|socket hang up|network|offline|ERR_INTERNET_DISCONNECTED|ERR_NETWORK_CHANGED|ERR_CONNECTION_|getaddrinfo|Could not reach|timed out|timeout|connection (error|reset|refused)|temporarily unavailable|upstream_unavailable|ECONNABORTED|empty or malformed response|not a Message|overloaded|rate.?limit|\b(502|503|504|429)\b/i
const RATE_LIMIT = /\b429\b|rate.?limit|overloaded/i
const DEFINITE_FAILURE =
  /unauthorized|insufficient.?credit|no_entitlement|forbidden|invalid.?api.?key|invalid x-api-key|\b(401|402|403)\b/i

/** Whether the provider may well answer the same request a little later. */
export const isTransientProviderFailure = (text: string): boolean =>
  !PERMANENT_HTTP_FAILURE.test(text) && TRANSIENT_HTTP_FAILURE.test(text)

export function isTransientNetworkError(error: unknown): boolean {
  const text = errorText(error)
  // The program's last words may name the network, but it would end in the same way again.
  if (PROGRAM_ENDED.test(text)) return false
  return TRANSIENT_NETWORK_ERROR.test(text) && (!DEFINITE_FAILURE.test(text) || RATE_LIMIT.test(text))
}

/** The text of whatever was thrown; empty when it says nothing. */
export function errorText(error: unknown): string {
  if (typeof error === 'string') return error
  const { message } = Object(error) as { message?: unknown }
  if (typeof message === 'string') return message
  const text = String(error ?? '').trim()
  return text === '[object Object]' ? '' : text
}

const TRANSIENT_RESULT_BACKOFF_MS = [2000, 6000, 15_000]

/** The pause before the first, second or third repeat, each a little different, so that clients do not return in step. */
export function transientRetryDelayMs(attempt: number, env = process.env, random = Math.random): number {
  const fixed = env.TESSELYN_TRANSIENT_RETRY_DELAY_MS
  if (fixed && Number.isFinite(Number(fixed)) && Number(fixed) >= 0) return Number(fixed)
  const base = TRANSIENT_RESULT_BACKOFF_MS[clamp(attempt, 1, TRANSIENT_RESULT_BACKOFF_MS.length) - 1] ?? 0
  return Math.round(base * (0.75 + random() / 2))
}
