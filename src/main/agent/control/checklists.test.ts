import { expect, test } from 'vitest'
import type { TodoItem } from '../../../shared/plans.ts'
import { type ActiveRun, createCoreState, planKeyOf } from '../core-state.ts'
import { createChecklists } from './checklists.ts'

test('a checklist stays until it is emptied, or its run ends with everything done', () => {
  const state = createCoreState()
  const events: string[] = []
  state.onReviewEvent(({ event }) => events.push(event.type))
  const checklists = createChecklists({ state })
  const run = { id: 'run', planKey: planKeyOf('chat') } as ActiveRun
  const item = (status: TodoItem['status']): TodoItem => ({ content: 'Shop', activeForm: 'Shop', status })

  checklists.set(run, [])
  expect(events).toEqual([])
  checklists.set(run, [item('completed'), item('pending')])
  checklists.clearChecklistIfAllDone(run)
  expect(events).toEqual(['checklist-set'])
  checklists.set(run, [item('completed')])
  expect(checklists.items(run.planKey)).toHaveLength(1)
  checklists.clearChecklistIfAllDone(run)
  checklists.clearChecklistIfAllDone(run)
  expect(events).toEqual(['checklist-set', 'checklist-set', 'checklist-cleared'])
  checklists.set(run, [item('pending')])
  checklists.set(run, [])
  expect(events.slice(3)).toEqual(['checklist-set', 'checklist-cleared'])
})
