// What travels to the backend and back when a metered run starts and ends.
import { createHash } from 'node:crypto'
import { type Outcome, refuse } from '../../../shared/outcome.ts'
import { fieldsOf, isFilledText } from '../../../shared/outside-data.ts'
import { withoutTrailingSlashes } from '../backend.ts'
import { type RunToolRow, wholeCount } from './run-tool-log.ts'

const MAX_COST_USD = 1e12

export interface RunStartInput {
  runId: string
  projectKey: string | null
  chatId: string | null
  model: string
  mode: 'ask' | 'agent'
  signal?: AbortSignal
}

/** The model endpoint of one run, and the token that is valid for that run alone. */
export interface MeteredRoute {
  provider: 'openrouter' | 'gateway'
  baseUrl: string
  authToken: string
}

export type RunStartResult =
  | ({ ok: true; runId: string } & MeteredRoute)
  /** The run goes over the user's own key. */
  | { ok: 'unmetered'; runId: string; message: string }
  | { ok: false; reason: 'offline' | 'signed_out' | 'unsupported' | 'refused'; message: string }
  /** With `openRuns`, the user has too many runs open, and waiting a moment does not help. */
  | { ok: false; reason: 'rate_limited'; message: string; retryAfterMs: number | null; openRuns?: true }

export interface RunFinishInput {
  outcome: 'completed' | 'aborted' | 'error'
  turns: number
  durationMs: number
  tokensIn: number
  tokensOut: number
  cacheRead: number
  cacheWrite: number
  clientCostUsd: number | null
  tools: RunToolRow[]
}

export interface Versions {
  appVersion: string
  configVersion: string
  promptVersion: string
}

/** The finish of a run of which nothing is known but its outcome. */
export const zeroFinish = (outcome: RunFinishInput['outcome']): RunFinishInput => ({
  outcome,
  turns: 0,
  durationMs: 0,
  tokensIn: 0,
  tokensOut: 0,
  cacheRead: 0,
  cacheWrite: 0,
  clientCostUsd: null,
  tools: [],
})

/** Project keys and chat ids leave the machine in this form only, and without a salt not at all. */
export const hashLocalId = (salt: string | null, value: string | null): string | null =>
  salt && value ? createHash('sha256').update(salt).update(value).digest('hex') : null

export const buildRunStartBody = (input: RunStartInput, salt: string | null, versions: Versions) => ({
  run_id: input.runId,
  project_hash: hashLocalId(salt, input.projectKey),
  chat_hash: hashLocalId(salt, input.chatId),
  model: input.model,
  mode: input.mode,
  app_version: versions.appVersion,
  config_version: versions.configVersion,
  prompt_version: versions.promptVersion,
  supported_providers: ['openrouter', 'gateway'],
})

/** Whole micro-dollars as decimal text, by way of the digits: multiplying a float would round wrongly. */
export function usdToMicro(usd: number | null): string | null {
  if (usd === null || !(usd >= 0 && usd <= MAX_COST_USD) || Object.is(usd, -0)) return null
  return String(BigInt(usd.toFixed(6).replace('.', '')))
}

export const buildRunFinishBody = (input: RunFinishInput) => ({
  outcome: input.outcome,
  turns: wholeCount(input.turns),
  duration_ms: wholeCount(input.durationMs),
  tokens_in: wholeCount(input.tokensIn),
  tokens_out: wholeCount(input.tokensOut),
  cache_read: wholeCount(input.cacheRead),
  cache_write: wholeCount(input.cacheWrite),
  client_cost_usd_micro: usdToMicro(input.clientCostUsd),
  tools: input.tools,
})

/** The route in the backend's answer to a start. An answer without `provider` is of the older form. */
export function resolveRoute(answer: unknown): Outcome<MeteredRoute> {
  const fields = fieldsOf(answer)
  const isLegacy = fields.provider === undefined
  const [provider, url, authToken] = isLegacy
    ? ['openrouter', fields.openrouter_base_url, fields.openrouter_key]
    : [fields.provider, fields.base_url, fields.auth_token]
  if (provider !== 'openrouter' && provider !== 'gateway') return refuse(`unknown provider ${JSON.stringify(provider)}`)
  if (!isFilledText(url) || !isFilledText(authToken)) {
    return refuse(isLegacy ? 'legacy fields missing' : `${provider} route missing base_url/auth_token`)
  }
  const baseUrl = withoutTrailingSlashes(url)
  return { ok: true, provider, authToken, baseUrl: provider === 'gateway' ? baseUrl : baseUrl.replace(/\/v1$/i, '') }
}
