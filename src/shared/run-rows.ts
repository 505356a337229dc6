/** How the events of a run become rows of its chat. The page stores them; without a page the main process does. */

import type { RunEvent } from './agent-events.ts'
import type { ChatMessageExtras } from './chats.ts'
import { bareToolName } from './tool-names.ts'

/** The ids of the rows of one event begin with this, whoever stores them. So no row is stored twice. */
export const rowIdPrefix = (runId: string, seq: number): string => `${runId}-${seq}-`

export interface EventRow extends ChatMessageExtras {
  role: 'tool-call' | 'tool-result' | 'ui-screenshot' | 'ui-motion' | 'suggest-next-steps'
  text: string
}

/** The events that become one row, whatever came before them. */
export type RowEvent = Extract<RunEvent, { type: EventRow['role'] | 'offer-action' | 'show-result' }>

export function rowOfEvent(event: RowEvent): EventRow {
  switch (event.type) {
    case 'tool-call': {
      const { type, name, input, ...ids } = event
      return { role: type, text: bareToolName(name), toolInput: input, ...ids }
    }
    case 'tool-result': {
      const { type, preview, isError, ...fields } = event
      return { role: type, text: preview, toolError: isError, ...fields }
    }
    case 'ui-screenshot':
    case 'ui-motion': {
      const { type, label, ...fields } = event
      return { role: type, text: label, ...fields }
    }
    case 'suggest-next-steps':
      return { role: event.type, text: '', tasks: event.tasks }
    case 'offer-action':
      return { role: 'suggest-next-steps', text: '', offerAction: event.action }
    case 'show-result':
      return { role: 'suggest-next-steps', text: '', resultTitle: event.title, resultBlocks: event.blocks }
  }
}
