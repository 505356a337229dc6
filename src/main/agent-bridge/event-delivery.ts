import type { WebPage } from '../../platform/shell.ts'
import type { AgentEventEnvelope } from '../../shared/agent-events.ts'
import { type Push, safeSend } from '../channels.ts'

/** The model sends words faster than the window can draw them, so they travel in batches. */
const DELTA_COALESCE_MS = 50

interface PendingDelta {
  page: WebPage
  type: 'text-delta' | 'thinking-delta'
  text: string
  seq?: number
  timer: NodeJS.Timeout
}

/** Brings the events of all runs to the page, each run's in their order. */
export function createEventDelivery({ push = safeSend }: { push?: Push } = {}) {
  const pendingDeltas = new Map<string, PendingDelta>()

  function flushDelta(runId: string) {
    const pending = pendingDeltas.get(runId)
    if (!pending) return
    pendingDeltas.delete(runId)
    clearTimeout(pending.timer)
    push(pending.page, 'agent:event', { runId, seq: pending.seq, event: { type: pending.type, text: pending.text } })
  }

  /** False when the page is gone and the event is lost. */
  return (page: WebPage | undefined, envelope: AgentEventEnvelope): boolean => {
    const { runId, seq, event } = envelope
    if (!page || page.isDestroyed()) return false
    if (event.type !== 'text-delta' && event.type !== 'thinking-delta') {
      flushDelta(runId)
      return push(page, 'agent:event', envelope)
    }
    const pending = pendingDeltas.get(runId)
    if (pending?.type === event.type && pending.page === page) {
      pending.text += event.text
    } else {
      flushDelta(runId)
      pendingDeltas.set(runId, {
        page,
        seq,
        type: event.type,
        text: event.text,
        timer: setTimeout(flushDelta, DELTA_COALESCE_MS, runId),
      })
    }
    return true
  }
}

export type DeliverEvent = ReturnType<typeof createEventDelivery>
