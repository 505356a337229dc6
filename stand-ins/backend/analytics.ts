import { fieldsOf } from '../../src/shared/outside-data.ts'
import { startService } from '../web/service.ts'

export interface AnalyticsEvent {
  event: string
  distinct_id: string
  properties: Record<string, unknown>
}

/** Plays the analytics service's ingestion. */
export async function startAnalytics() {
  const events: AnalyticsEvent[] = []
  const { url, requests, script, stop } = await startService(({ path, body }) => {
    const { batch } = fieldsOf(body)
    if (path !== '/i/v1/analytics/events' || !Array.isArray(batch)) return { status: 404 }
    events.push(...batch.map(({ event, distinct_id, properties }) => ({ event, distinct_id, properties })))
    return { body: { results: {} } }
  })
  return { url, requests, events, script, stop }
}
