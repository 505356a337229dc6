export interface PlanDocument {
  planSummary: string
  planDescription: string
  planBody: string
  planSteps: string[]
}

export type PlanStepStatus = 'pending' | 'in_progress' | 'done' | 'blocked'

export interface PlanProgressUpdate {
  /** Position in the plan's steps, counted from 1. */
  stepIndex: number
  status: PlanStepStatus
  note?: string
}

/** One entry of a chat's task checklist. */
export interface TodoItem {
  content: string
  /** The same in the present continuous, shown while the item is in progress. */
  activeForm: string
  status: 'pending' | 'in_progress' | 'completed'
}

export interface NextStepTask {
  title: string
  description: string
}
