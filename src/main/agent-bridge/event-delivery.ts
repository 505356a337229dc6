import type { WebPage } from '../../platform/shell.ts'
import type { AgentEventEnvelope } from '../../shared/agent-events.ts'
import { type Push, safeSend } from '../channels.ts'

/** The model sends words faster than the window can draw them, so they travel in batches. */
const BATCH_MS = 50

interface Batch {
  page: WebPage
  type: 'text-delta' | 'thinking-delta'
  text: string
  seq?: number
  timer: NodeJS.Timeout
}

/** Brings the events of all runs to the page, each run's in their order. */
export function createEventDelivery({ push = safeSend }: { push?: Push } = {}) {
  const batches = new Map<string, Batch>()

  function flushDelta(runId: string) {
    const batch = batches.get(runId)
    if (!batch) return
    batches.delete(runId)
    clearTimeout(batch.timer)
    push(batch.page, 'agent:event', { runId, seq: batch.seq, event: { type: batch.type, text: batch.text } })
  }

  /** False when the page is gone and the event is lost. */
  return (page: WebPage | undefined, envelope: AgentEventEnvelope): boolean => {
    const { runId, seq, event } = envelope
    if (!page || page.isDestroyed()) return false
    if (event.type !== 'text-delta' && event.type !== 'thinking-delta') {
      flushDelta(runId)
      return push(page, 'agent:event', envelope)
    }
    const batch = batches.get(runId)
    if (batch?.type === event.type && batch.page === page) {
      batch.text += event.text
    } else {
      flushDelta(runId)
      batches.set(runId, {
        page,
        seq,
        type: event.type,
        text: event.text,
        timer: setTimeout(flushDelta, BATCH_MS, runId),
      })
    }
    return true
  }
}

export type DeliverEvent = ReturnType<typeof createEventDelivery>
