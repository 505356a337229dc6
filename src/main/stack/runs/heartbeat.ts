import type { Unsubscribe } from '../../../platform/shell.ts'
import { fieldsOf, isFiniteNumber } from '../../../shared/outside-data.ts'
import { createSingleFlight } from '../../../shared/single-flight.ts'

const CHECK_PERIOD_MS = 60_000
const MIN_GROWTH_MICRO = 20_000
const MIN_POST_GAP_MS = 120_000
const KEY_USAGE_TIMEOUT_MS = 5000

/** All that an OpenRouter key has spent, in micro-dollars; null when that cannot be read. */
export async function defaultReadKeyUsageMicro(baseUrl: string, authToken: string): Promise<number | null> {
  try {
    const reply = await fetch(new URL('/api/v1/key', baseUrl), {
      headers: { Authorization: `Bearer ${authToken}` },
      signal: AbortSignal.timeout(KEY_USAGE_TIMEOUT_MS),
    })
    const { usage } = fieldsOf(fieldsOf(await reply.json()).data)
    return reply.ok && isFiniteNumber(usage) && usage >= 0 ? Math.round(usage * 1e6) : null
  } catch {
    return null
  }
}

export interface HeartbeatOptions {
  readSpendMicro(): Promise<number | null>
  /** True when the backend took it. */
  postProgress(): Promise<boolean>
}

/** Watches what a long run spends, and has the backend book it from time to time. */
export function startHeartbeat({ readSpendMicro, postProgress }: HeartbeatOptions): Unsubscribe {
  const tick = createSingleFlight<void>()
  let bookedMicro = 0
  let lastPostAtMs = Number.NEGATIVE_INFINITY
  let isStopped = false

  async function check() {
    const spentMicro = await readSpendMicro()
    if (isStopped || spentMicro === null || spentMicro - bookedMicro < MIN_GROWTH_MICRO) return
    if (Date.now() - lastPostAtMs < MIN_POST_GAP_MS) return
    lastPostAtMs = Date.now()
    if (await postProgress()) bookedMicro = spentMicro
  }

  const timer = setInterval(() => tick.run(check), CHECK_PERIOD_MS).unref()
  return () => {
    isStopped = true
    clearInterval(timer)
  }
}
