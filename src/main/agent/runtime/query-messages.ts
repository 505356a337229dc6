import type { Query, SDKMessage } from '@anthropic-ai/claude-agent-sdk'
import { raceWithTimeout } from '../../../shared/timing.ts'

const CLOSE_WAIT_MS = 1500

/** What the query loop needs of one query of the agent runtime. */
export interface RuntimeQuery extends Pick<Query, 'next' | 'close'> {
  /** The library takes this option, though its types name it only as `cancel_queued` of the control request. */
  interrupt(options?: { cancelQueued: boolean }): Promise<unknown>
}

export interface Clock {
  now(): number
  sleep(ms: number, signal?: AbortSignal): Promise<void>
}

/** Reads a query's messages, and never waits for a query that has stopped responding. */
export function readMessages(query: RuntimeQuery, signal: AbortSignal, clock: Clock) {
  let pending: Promise<IteratorResult<SDKMessage, void>> | undefined
  let hasEnded = false

  return {
    /** The next message, or why there is none; `silentAt` is when waiting ends. */
    async next(silentAt: number): Promise<SDKMessage | 'ended' | 'cut' | 'silent'> {
      if (signal.aborted) return 'cut'
      const settled = new AbortController()
      const cut = new Promise<'cut'>((done) => {
        signal.addEventListener('abort', () => done('cut'), { signal: settled.signal })
      })
      pending ??= query.next()
      const silence = Number.isFinite(silentAt)
        ? clock.sleep(silentAt - clock.now(), settled.signal).then(() => 'silent' as const)
        : cut
      try {
        const first = await Promise.race([pending, cut, silence])
        if (typeof first === 'string') return first
        pending = undefined
        hasEnded = first.done === true
        return first.done ? 'ended' : first.value
      } finally {
        settled.abort()
      }
    },

    /**
     * Without the interrupt, the runtime's program works on for two seconds after it was closed: it asks the model
     * again and calls tools. A plain interrupt would start a new turn with each message that is still queued.
     */
    async close() {
      const end = pending?.catch(() => {})
      if (!hasEnded)
        await raceWithTimeout(
          query.interrupt({ cancelQueued: true }).catch(() => {}),
          CLOSE_WAIT_MS,
          undefined,
        )
      query.close()
      await raceWithTimeout(Promise.resolve(end), CLOSE_WAIT_MS, undefined)
    },
  }
}
