import type { ModelUsage } from '@anthropic-ai/claude-agent-sdk'
import type { RunMeter } from '../../../shared/agent-events.ts'
import type { CallUsage } from '../../../shared/context-window.ts'
import type { ProviderEnv } from '../../provider.ts'

/** The spend of a provider key so far, in US dollars. */
export interface KeyUsage {
  usage: number
  limit: number | null
  isFreeTier?: boolean
}

interface KeyUsageOptions {
  timeoutMs?: number
  signal?: AbortSignal
  fetch?: typeof globalThis.fetch
}

/** One reading of the key's counter. Null when it fails, which never fails the run. */
export async function fetchKeyUsage(
  { baseUrl, authToken }: ProviderEnv,
  { timeoutMs = 8000, signal, fetch = globalThis.fetch }: KeyUsageOptions = {},
): Promise<KeyUsage | null> {
  if (!authToken) return null
  const timeout = AbortSignal.timeout(timeoutMs)
  try {
    const reply = await fetch(`${baseUrl}/v1/key`, {
      headers: { Authorization: `Bearer ${authToken}` },
      signal: signal ? AbortSignal.any([signal, timeout]) : timeout,
    })
    return reply.ok ? readKeyUsage(await reply.json()) : null
  } catch {
    return null
  }
}

function readKeyUsage(body: unknown): KeyUsage | null {
  const { data = body } = Object(body) as { data?: unknown }
  const { usage, limit, is_free_tier: isFreeTier } = Object(data) as Record<string, unknown>
  if (typeof usage !== 'number') return null
  return {
    usage,
    limit: typeof limit === 'number' ? limit : null,
    ...(typeof isFreeTier === 'boolean' && { isFreeTier }),
  }
}

export type TokenCounts = Record<(typeof USAGE_KEYS)[number], number>

const USAGE_KEYS = [
  'input_tokens',
  'output_tokens',
  'cache_read_input_tokens',
  'cache_creation_input_tokens',
] as const satisfies (keyof CallUsage)[]

const numberOr = (value: unknown, fallback = 0): number =>
  typeof value === 'number' && Number.isFinite(value) ? value : fallback

const counts = (count: (counter: keyof TokenCounts) => number) =>
  Object.fromEntries(USAGE_KEYS.map((counter) => [counter, count(counter)])) as TokenCounts

/** The larger of two reports about the same calls, counter by counter: either may be incomplete. */
export const mergeUsage = (one: CallUsage | null | undefined, other: CallUsage | null | undefined): TokenCounts =>
  counts((counter) => Math.max(numberOr(one?.[counter]), numberOr(other?.[counter])))

/** What the runtime has counted in a session, its subagents included. */
export function sessionTokens(models: Record<string, ModelUsage> = {}): TokenCounts {
  const sum = (count: (model: ModelUsage) => number) =>
    Object.values(models).reduce((total, model) => total + numberOr(count(model)), 0)
  return {
    input_tokens: sum((model) => model.inputTokens),
    output_tokens: sum((model) => model.outputTokens),
    cache_read_input_tokens: sum((model) => model.cacheReadInputTokens),
    cache_creation_input_tokens: sum((model) => model.cacheCreationInputTokens),
  }
}

/** Null when one of the two is unknown. */
export const tokensSince = (before: TokenCounts | null, after: TokenCounts | null): TokenCounts | null =>
  before && after && counts((counter) => after[counter] - before[counter])

/** The tokens of a run's model calls. The runtime reports a call's usage several times; each call counts once. */
export function createUsageTally() {
  const calls = new Map<string, TokenCounts>()
  return {
    add(messageId: string, usage: CallUsage) {
      calls.set(messageId, mergeUsage(calls.get(messageId), usage))
    },
    isEmpty: () => calls.size === 0,
    total: () => counts((counter) => [...calls.values()].reduce((sum, call) => sum + call[counter], 0)),
  }
}

const round6 = (amount: number) => Math.round(amount * 1e6) / 1e6

export function summarizeMeter(
  usage: CallUsage | null,
  dollarsSdkEstimate: number | null,
  keyBefore: KeyUsage | null,
  keyAfter: KeyUsage | null,
): RunMeter {
  const tokens = mergeUsage(usage, null)
  return {
    tokens: {
      input: tokens.input_tokens,
      output: tokens.output_tokens,
      cacheRead: tokens.cache_read_input_tokens,
      cacheCreation: tokens.cache_creation_input_tokens,
      total: USAGE_KEYS.reduce((sum, counter) => sum + tokens[counter], 0),
    },
    dollarsAuthoritative: keyBefore && keyAfter ? round6(keyAfter.usage - keyBefore.usage) : null,
    dollarsSdkEstimate,
  }
}
