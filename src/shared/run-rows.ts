/** How the events of a run become rows of its chat. The page stores them; without a page the main process does. */

import type { RunEvent } from './agent-events.ts'
import type { ChatMessage, ChatMessageExtras, PlanDocumentPatch } from './chats.ts'
import type { PlanDocument, PlanStepStatus } from './plans.ts'
import { bareToolName } from './tool-names.ts'

/** The ids of an event's rows begin with this in the page and in the main process, so that no row is stored twice. */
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

export type PlanEvent = Extract<
  RunEvent,
  { type: 'plan-updated' | 'plan-needs-build' | 'plan-approved' | 'plan-discarded' | 'plan-progress' }
>

/** A row of the role "plan". */
export type PlanRow = Pick<ChatMessage, 'toolUseId' | 'planSummary' | 'planSteps' | 'planStatuses' | 'planStatus'>

/** What an event changes about the plans of a chat: fields of a row that is there, or a new row with these fields. */
export type PlanChange<Row> =
  | { row: Row; fields: PlanDocumentPatch }
  | { row?: undefined; fields: PlanDocument & PlanDocumentPatch & { toolUseId: string } }

export const allPending = (steps: readonly string[] = []): PlanStepStatus[] => steps.map(() => 'pending')

/** Earlier versions kept the agent's checklists as plans of this name, without an id. */
export const isOldChecklist = ({ planSummary, toolUseId }: PlanRow) => planSummary === 'Tasks' && !toolUseId

/** The plan that is being built. Earlier versions stored no status, and each of their plans was being built. */
export const findBuiltPlan = <Row extends PlanRow>(plans: readonly Row[]): Row | undefined =>
  plans.findLast((row) => (row.planStatus ?? 'approved') === 'approved' && !isOldChecklist(row))

export const documentOf = ({ planSummary, planDescription, planBody, planSteps }: PlanDocument): PlanDocument => ({
  planSummary,
  planDescription,
  planBody,
  planSteps,
})

export function planChange<Row extends PlanRow>(event: PlanEvent, plans: readonly Row[]): PlanChange<Row> | undefined {
  if (event.type === 'plan-progress') {
    const row = findBuiltPlan(plans)
    const { planSteps = [], planStatuses = [] } = row ?? {}
    const changed = event.stepIndex - 1
    if (!row || planSteps[changed] === undefined) return
    const statusOf = (index: number) => (index === changed ? event.status : (planStatuses[index] ?? 'pending'))
    return { row, fields: { planStatuses: planSteps.map((_, index) => statusOf(index)) } }
  }
  const { planId } = event
  const row = plans.find(({ toolUseId }) => toolUseId === planId)
  switch (event.type) {
    case 'plan-updated':
    case 'plan-needs-build': {
      const document = documentOf(event)
      if (row) return { row, fields: document }
      const planStatuses = allPending(event.planSteps)
      return { fields: { ...document, toolUseId: planId, planStatuses, planStatus: 'pending' } }
    }
    case 'plan-approved': {
      const planStatuses = allPending(event.planSteps)
      return row && { row, fields: { ...documentOf(event), planStatuses, planStatus: 'approved' } }
    }
    case 'plan-discarded':
      return row && { row, fields: { planStatus: 'discarded' } }
  }
}
