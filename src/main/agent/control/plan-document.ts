import { type Outcome, refuse } from '../../../shared/outcome.ts'
import { fieldsOf, isPositiveInteger, isRecord, trimmedText } from '../../../shared/outside-data.ts'
import type { PlanDocument } from '../../../shared/plans.ts'
import { cutHead } from '../../../shared/text.ts'

export const PLAN_DESCRIPTION_MAX = 240
export const PLAN_BODY_MAX = 32_000

export function clampDescription(text: string): string {
  const trimmed = text.trim()
  return trimmed.length > PLAN_DESCRIPTION_MAX ? `${cutHead(trimmed, PLAN_DESCRIPTION_MAX - 1)}…` : trimmed
}

export const clampBody = (text: string): string => cutHead(text.trim(), PLAN_BODY_MAX)

/** A proposal as the model sent it, with the user's answer once there is one. */
export interface PlanProposal extends PlanDocument {
  approved?: true
  feedback?: string
}

export function parseProposePlanInput(input: unknown): Outcome<{ value: PlanProposal }> {
  const given = fieldsOf(input)
  const summary = trimmedText(given.plan_summary ?? given.planSummary)
  if (!summary) return refuse('plan_summary must be a non-empty string')
  const description = trimmedText(given.plan_description ?? given.planDescription)
  if (!description) return refuse('plan_description must be a non-empty string (short teaser for the card)')
  const body = clampBody(trimmedText(given.plan_body ?? given.planBody))
  if (!body) {
    return refuse(
      'plan_body must be non-empty markdown for the plan rail (approach, file paths, architecture notes). plan_description is only the short card teaser.',
    )
  }
  const steps = given.plan_steps ?? given.planSteps
  if (!Array.isArray(steps) || steps.length === 0) {
    return refuse('plan_steps must be a non-empty array of strings')
  }
  const planSteps = steps.map(trimmedText)
  const blank = planSteps.indexOf('')
  if (blank >= 0) return refuse(`plan_steps[${blank}] must be a non-empty string`)

  const feedback = trimmedText(given.feedback)
  return {
    ok: true,
    value: {
      planSummary: summary,
      planDescription: clampDescription(description),
      planBody: body,
      planSteps,
      ...(given.approved === true && { approved: true }),
      ...(feedback && { feedback }),
    },
  }
}

export const planDocumentFromInput = ({
  planSummary,
  planDescription,
  planBody,
  planSteps,
}: PlanDocument): PlanDocument => ({ planSummary, planDescription, planBody, planSteps })

/** One change to a plan. Steps are counted from 1, as the list stands when the change is made. */
export type PlanPatch =
  | { op: 'set_summary' | 'set_description' | 'set_body'; value: string }
  | { op: 'patch_body'; oldString: string; newString: string }
  | { op: 'add_step'; text: string; index?: number }
  | { op: 'update_step'; index: number; text: string }
  | { op: 'remove_step'; index: number }
  | { op: 'move_step'; from: number; to: number }

export const PLAN_PATCH_OPS = [
  'set_summary',
  'set_description',
  'set_body',
  'patch_body',
  'add_step',
  'update_step',
  'remove_step',
  'move_step',
] as const satisfies PlanPatch['op'][]

export function parsePatchOp(raw: unknown, i: number): Outcome<{ value: PlanPatch }> {
  const refusePatch = (complaint: string) => refuse(`patches[${i}]${complaint}`)
  const accept = (value: PlanPatch) => ({ ok: true, value }) as const
  if (!isRecord(raw)) return refusePatch(' must be an object with op')
  if (typeof raw.op !== 'string') return refusePatch('.op is required')

  const op = PLAN_PATCH_OPS.find((known) => known === raw.op)
  const text = trimmedText(raw.text)
  const { index } = raw
  switch (op) {
    case 'set_summary':
    case 'set_description': {
      const value = trimmedText(raw.value)
      if (!value) return refusePatch('.value must be a non-empty string')
      return accept({ op, value: op === 'set_description' ? clampDescription(value) : value })
    }
    case 'set_body':
      if (typeof raw.value !== 'string') return refusePatch('.value must be a string')
      return accept({ op, value: clampBody(raw.value) })
    case 'patch_body': {
      const oldString = raw.old_string ?? raw.oldString
      const newString = raw.new_string ?? raw.newString
      if (typeof oldString !== 'string' || !oldString) return refusePatch('.old_string must be a non-empty string')
      if (typeof newString !== 'string') return refusePatch('.new_string must be a string')
      return accept({ op, oldString, newString })
    }
    case 'add_step':
      if (!text) return refusePatch('.text must be a non-empty string')
      if (index === undefined || index === null) return accept({ op, text })
      if (!isPositiveInteger(index)) return refusePatch('.index must be a positive integer')
      return accept({ op, text, index })
    case 'update_step':
      if (!isPositiveInteger(index)) return refusePatch('.index must be a positive integer')
      if (!text) return refusePatch('.text must be a non-empty string')
      return accept({ op, index, text })
    case 'remove_step':
      if (!isPositiveInteger(index)) return refusePatch('.index must be a positive integer')
      return accept({ op, index })
    case 'move_step': {
      const from = raw.from_index ?? raw.fromIndex
      const to = raw.to_index ?? raw.toIndex
      if (!isPositiveInteger(from)) return refusePatch('.from_index must be a positive integer')
      if (!isPositiveInteger(to)) return refusePatch('.to_index must be a positive integer')
      return accept({ op, from, to })
    }
    case undefined:
      return refusePatch(`.op unknown: ${raw.op}`)
  }
}

export function parseUpdatePlanInput(input: unknown): Outcome<{ value: { patches: PlanPatch[] } }> {
  const given = fieldsOf(input).patches
  if (!Array.isArray(given) || given.length === 0) return refuse('patches must be a non-empty array')
  const patches: PlanPatch[] = []
  for (const [i, raw] of given.entries()) {
    const parsed = parsePatchOp(raw, i)
    if (!parsed.ok) return parsed
    patches.push(parsed.value)
  }
  return { ok: true, value: { patches } }
}

/** The plan with every change made, or the first that cannot be made and no change at all. */
export function applyPlanPatches(plan: PlanDocument, patches: PlanPatch[]): Outcome<{ value: PlanDocument }> {
  const changed = { ...plan, planSteps: [...plan.planSteps] }
  for (const patch of patches) {
    const complaint = applyPatch(changed, patch)
    if (complaint) return refuse(complaint)
  }
  return { ok: true, value: changed }
}

function applyPatch(plan: PlanDocument, patch: PlanPatch): string | undefined {
  const steps = plan.planSteps
  switch (patch.op) {
    case 'set_summary':
      plan.planSummary = patch.value
      return
    case 'set_description':
      plan.planDescription = patch.value
      return
    case 'set_body':
      plan.planBody = patch.value
      return
    case 'patch_body': {
      const at = plan.planBody.indexOf(patch.oldString)
      if (at < 0) return 'patch_body old_string not found in plan body'
      const after = plan.planBody.slice(at + patch.oldString.length)
      plan.planBody = clampBody(plan.planBody.slice(0, at) + patch.newString + after)
      return
    }
    case 'add_step': {
      const index = patch.index ?? steps.length + 1
      if (index > steps.length + 1) return `add_step index ${index} out of range`
      steps.splice(index - 1, 0, patch.text)
      return
    }
    case 'update_step':
      if (patch.index > steps.length) return `update_step index ${patch.index} out of range`
      steps[patch.index - 1] = patch.text
      return
    case 'remove_step':
      if (patch.index > steps.length) return `remove_step index ${patch.index} out of range`
      if (steps.length === 1) return 'remove_step would leave plan with no steps'
      steps.splice(patch.index - 1, 1)
      return
    case 'move_step':
      if (patch.from > steps.length) return `move_step from_index ${patch.from} out of range`
      if (patch.to > steps.length) return `move_step to_index ${patch.to} out of range`
      steps.splice(patch.to - 1, 0, ...steps.splice(patch.from - 1, 1))
      return
  }
}
