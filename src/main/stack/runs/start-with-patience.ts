import { sleep, waitForCondition } from '../../../shared/timing.ts'
import type { RunStartInput, RunStartResult } from './run-records.ts'

const PATIENCE_MS = 75_000
const FIRST_BACKOFF_MS = 500
const MAX_BACKOFF_MS = 4000
const OFFLINE_PROBE_MS = 2000
const MAX_RATE_LIMIT_WAIT_MS = 15_000

export interface PatienceOptions {
  isOnline(): boolean
  onWaiting(reason: 'startup' | 'network'): void
}

/** How long to wait after this result and `waits` earlier waits; undefined when another attempt cannot help. */
function waitAfter(result: RunStartResult, waits: number): number | undefined {
  if (result.ok !== false) return undefined
  if (result.reason === 'offline') return Math.min(FIRST_BACKOFF_MS * 2 ** waits, MAX_BACKOFF_MS)
  if (result.reason !== 'rate_limited' || result.openRuns) return undefined
  const advisedMs = result.retryAfterMs ?? 0
  return advisedMs > 0 ? Math.min(advisedMs, MAX_RATE_LIMIT_WAIT_MS) : FIRST_BACKOFF_MS
}

/**
 * Keeps trying to start a run while the backend is out of reach or asks to slow down. All attempts carry the same run
 * id, so the backend opens one run at most.
 */
export async function startWithPatience(
  start: (input: RunStartInput) => Promise<RunStartResult>,
  input: RunStartInput,
  { isOnline, onWaiting }: PatienceOptions,
): Promise<RunStartResult> {
  const { signal } = input
  const deadline = Date.now() + PATIENCE_MS
  const leftMs = () => deadline - Date.now()
  let result: RunStartResult = { ok: false, reason: 'offline', message: 'Cancelled.' }

  for (let waits = 0; !signal?.aborted && leftMs() > 0; waits += 1) {
    if (!isOnline()) {
      onWaiting('network')
      await waitForCondition(isOnline, { timeoutMs: Math.min(OFFLINE_PROBE_MS, leftMs()), signal })
    }
    result = await start(input)
    const waitMs = waitAfter(result, waits)
    if (result.ok !== false || waitMs === undefined || leftMs() <= 0 || signal?.aborted) break
    onWaiting(result.reason === 'offline' && /starting up/i.test(result.message) ? 'startup' : 'network')
    await sleep(Math.min(waitMs, leftMs()), signal)
  }
  return result
}
