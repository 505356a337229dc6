/*
 * Checks which rows count as plans, their order, and what is filled in where a row lacks a field.
 */
import { expect, test } from 'vitest'
import { row } from '../../testing/log-rows-fixture.ts'
import { derivePlanList } from './plan-list.ts'

test('plans are listed with the newest first, old checklists are not', () => {
  // The second row is the old checklist. The last has the same summary and stays, so the summary
  // alone doesn't decide.
  const log = [
    row('plan', 'Doors', { planSteps: ['Hinge', 'Sound'] }),
    row('plan', '', { planSummary: 'Tasks' }),
    row('user'),
    row('plan', '', { planSummary: 'Tasks', toolUseId: 'p2', planSteps: ['Lift'], planStatus: 'pending' }),
  ]
  expect(derivePlanList(log)).toMatchObject([
    { id: 'p2', summary: 'Tasks', status: 'pending' },
    { id: log[0]?.id, summary: 'Doors', description: '', status: 'approved', statuses: ['pending', 'pending'] },
  ])
})
