import type { WebPage } from '../../platform/shell.ts'
import type { AgentEvent } from '../../shared/agent-events.ts'
import type { ReviewEvent } from '../../shared/reviews.ts'
import { type Push, safeSend } from '../channels.ts'

/** The model sends words faster than the window can draw them, so they travel in batches. */
const BATCH_MS = 50

interface Batch {
  page: WebPage
  type: 'text-delta' | 'thinking-delta'
  text: string
  timer: NodeJS.Timeout
}

/** Brings the events of all runs to the page, each run's in their order. */
export function createEventDelivery({ push = safeSend }: { push?: Push } = {}) {
  const batches = new Map<string, Batch>()

  function flush(runId: string) {
    const batch = batches.get(runId)
    if (!batch) return
    batches.delete(runId)
    clearTimeout(batch.timer)
    push(batch.page, 'agent:event', { runId, event: { type: batch.type, text: batch.text } })
  }

  /** False when the page is gone and the event is lost. */
  return (page: WebPage | undefined, runId: string, event: AgentEvent | ReviewEvent): boolean => {
    if (!page || page.isDestroyed()) return false
    if (event.type !== 'text-delta' && event.type !== 'thinking-delta') {
      flush(runId)
      return push(page, 'agent:event', { runId, event })
    }
    const batch = batches.get(runId)
    if (batch?.type === event.type && batch.page === page) {
      batch.text += event.text
    } else {
      flush(runId)
      batches.set(runId, { page, type: event.type, text: event.text, timer: setTimeout(flush, BATCH_MS, runId) })
    }
    return true
  }
}

export type DeliverEvent = ReturnType<typeof createEventDelivery>
