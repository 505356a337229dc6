/*
 * Collects the plan rows of a chat's log into list items and fills in what a row lacks. Filtering
 * and mapping make new arrays, so the reversal at the end leaves the log itself in order.
 */
import type { PlanStepStatus } from '../../../shared/plans.ts'
import { allPending, isOldChecklist } from '../../../shared/run-rows.ts'
import type { LogEntry } from '../log-entry.ts'

/** One plan of a chat. */
export interface PlanListItem {
  /**
   * That of the tool call where the row has one, else the row's own.
   */
  id: string
  summary: string
  description: string
  /** Markdown. */
  body: string
  steps: string[]
  /** One a step. */
  statuses: PlanStepStatus[]
  /**
   * A row stored without a status counts as approved.
   */
  status: NonNullable<LogEntry['planStatus']>
  createdAt: number
}

/** Every plan of a chat, the newest first. */
export const derivePlanList = (log: readonly LogEntry[]): PlanListItem[] =>
  log
    .filter((row) => row.kind === 'plan' && !isOldChecklist(row))
    .map(({ planSteps = [], ...row }) => ({
      id: row.toolUseId ?? row.id,
      summary: row.planSummary ?? row.text,
      description: row.planDescription ?? '',
      body: row.planBody ?? '',
      steps: planSteps,
      statuses: row.planStatuses ?? allPending(planSteps),
      status: row.planStatus ?? 'approved',
      createdAt: row.createdAt,
    }))
    .reverse()
