import { expect, test } from 'vitest'
import { formatPlanProgressAck, parsePlanProgressInput } from './plan-progress.ts'

test.each([
  [{ step_index: 3, status: 'blocked', note: ' no remote ' }, '#3→blocked (no remote)'],
  [{ stepIndex: 1, status: 'done', note: ' ' }, '#1→done'],
  [{ step_index: 0, status: 'done' }, 'step_index must be a positive integer (1-based)'],
  [{ step_index: 4, status: 'done' }, 'step_index 4 is out of range (1–3)'],
  [{ step_index: 1, status: 'completed' }, 'status must be one of: pending, in_progress, done, blocked'],
])('progress %j of a plan with three steps', (input, answer) => {
  const parsed = parsePlanProgressInput(input, 3)
  expect(
    parsed.ok ? formatPlanProgressAck(parsed.value.stepIndex, parsed.value.status, parsed.value.note) : parsed.error,
  ).toBe(answer)
})
