import { type Outcome, refuse } from '../../../shared/outcome.ts'
import { fieldsOf, isPositiveInteger, trimmedText } from '../../../shared/outside-data.ts'
import type { PlanProgressUpdate, PlanStepStatus } from '../../../shared/plans.ts'

export const PLAN_STEP_STATUSES = ['pending', 'in_progress', 'done', 'blocked'] as const satisfies PlanStepStatus[]

const isPlanStepStatus = (value: unknown): value is PlanStepStatus =>
  PLAN_STEP_STATUSES.some((status) => status === value)

export function parsePlanProgressInput(input: unknown, stepCount?: number): Outcome<{ value: PlanProgressUpdate }> {
  const given = fieldsOf(input)
  const stepIndex = given.step_index ?? given.stepIndex
  if (!isPositiveInteger(stepIndex)) {
    return refuse('step_index must be a positive integer (1-based)')
  }
  if (stepCount !== undefined && stepIndex > stepCount) {
    return refuse(`step_index ${stepIndex} is out of range (1–${stepCount})`)
  }
  if (!isPlanStepStatus(given.status)) {
    return refuse(`status must be one of: ${PLAN_STEP_STATUSES.join(', ')}`)
  }
  const note = trimmedText(given.note)
  return { ok: true, value: { stepIndex, status: given.status, ...(note && { note }) } }
}

export function formatPlanProgressAck(stepIndex: number, status: PlanStepStatus, note?: string): string {
  const said = trimmedText(note)
  return `#${stepIndex}→${status}${said && ` (${said})`}`
}
