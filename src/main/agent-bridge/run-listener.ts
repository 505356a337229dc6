import type { WebPage } from '../../platform/shell.ts'
import type { AgentEvent } from '../../shared/agent-events.ts'
import type { DeliverEvent } from './event-delivery.ts'
import { createOrphanTextBuffer } from './orphan-text.ts'

/**
 * Who hears a run: the page that asked for it. Once that was closed or loaded anew, nobody listens until a page opens
 * the run's chat.
 */
export function createRunListener(runId: string, asker: WebPage, deliver: DeliverEvent) {
  let page = asker
  let isListening = true
  /** Of a run that still works. */
  let session: AgentEvent | undefined
  const missed = createOrphanTextBuffer()

  function tell(event: AgentEvent) {
    if (event.type === 'session') session = event
    if (event.type === 'done' || event.type === 'stopped' || event.type === 'error') session = undefined
    const hasArrived = deliver(page, runId, event)
    missed.note(event, hasArrived && isListening)
  }

  return {
    tell,
    leave(left: WebPage) {
      if (left === page) isListening = false
    },
    /** The page hears what was said meanwhile. That the run goes on it knows by the session. */
    join(next: WebPage) {
      page = next
      isListening = true
      if (session) tell(session)
      for (const text of missed.drain()) tell({ type: 'assistant-text', text })
    },
    /** The texts that nobody heard, each given once. */
    unheard: missed.drain,
  }
}

export type RunListener = ReturnType<typeof createRunListener>
