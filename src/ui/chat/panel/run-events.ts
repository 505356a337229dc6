import type { RunEvent } from '../../../shared/agent-events.ts'

/** What becomes of a run's events. Each subject of the panel takes care of its own. */
export type EventHandlers<Type extends RunEvent['type'] = RunEvent['type']> = {
  [Each in Type]: (event: Extract<RunEvent, { type: Each }>, runId: string) => void
}

/** Events of a newer application than this page are passed over. */
export function handleEvent(handlers: EventHandlers, runId: string, event: RunEvent): void {
  const handle = handlers[event.type] as ((event: RunEvent, runId: string) => void) | undefined
  handle?.(event, runId)
}
