import type { RunEvent } from '../../../shared/agent-events.ts'

/** One handler for each type of event. Each part of the panel handles the types that concern it. */
export type EventHandlers<Type extends RunEvent['type'] = RunEvent['type']> = {
  [Each in Type]: (event: Extract<RunEvent, { type: Each }>, runId: string) => void
}

/** Events of a newer application than this page are passed over. */
export function handleEvent(handlers: EventHandlers, runId: string, event: RunEvent): void {
  const handle = handlers[event.type] as ((event: RunEvent, runId: string) => void) | undefined
  handle?.(event, runId)
}
