import type { PostHog } from 'posthog-node'
import { raceWithTimeout } from '../../../shared/timing.ts'

export type AnalyticsClient = Pick<PostHog, 'capture' | 'identify' | 'alias' | 'captureException' | 'shutdown'>

const FLUSH_INTERVAL_MS = 2000
/** A service that does not answer must not hold up a quit. */
const SHUTDOWN_LIMIT_MS = 1500

/** The analytics library is loaded with the first event. Calls reach it in their order. */
export function createLazyClient(load: () => Promise<AnalyticsClient>) {
  let client: Promise<AnalyticsClient> | undefined
  return {
    /** A failure is logged under `what`. */
    use(what: string, send: (client: AnalyticsClient) => void): void {
      client ??= load()
      client.then(send).catch((error) => console.warn(`[telemetry] ${what} failed:`, error))
    },
    /** Sends what is still queued. */
    async shutdown(): Promise<void> {
      const closed = client
        ?.then((made) => made.shutdown(SHUTDOWN_LIMIT_MS))
        .catch((error) => console.warn('[telemetry] shutdown failed:', error))
      if (closed) await raceWithTimeout(closed, SHUTDOWN_LIMIT_MS, undefined)
    },
  }
}

export async function createPostHogClient(apiKey: string, host = 'https://eu.i.posthog.com'): Promise<AnalyticsClient> {
  const { PostHog } = await import('posthog-node')
  return new PostHog(apiKey, { host, persistence: 'memory', flushAt: 1, flushInterval: FLUSH_INTERVAL_MS })
}
