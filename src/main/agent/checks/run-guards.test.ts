import { expect, test } from 'vitest'
import type { TodoItem } from '../../../shared/plans.ts'
import { createChecklistNudge, createRepeatGuard, createRunBudget } from './run-guards.ts'

function budgetAt(minutes: () => number) {
  const budget = createRunBudget({ now: () => minutes() * 60_000 })
  return (times: number, tool = 'script_read', input?: Record<string, unknown>) => {
    let last: string | undefined
    for (let i = 0; i < times; i += 1) last = budget.onToolDone(tool, input)
    return last
  }
}

test('one checkpoint for every mark that was passed', () => {
  let minutes = 0
  const call = budgetAt(() => minutes)
  minutes = 19.6
  expect(call(59)).toBeUndefined()
  expect(call(1)).toMatch(/^<system-reminder>This turn has been running for 20 minutes and 60 tool calls\. Checkpoint/)
  minutes = 50
  expect(call(1)).toContain('50 minutes and 61 tool calls')
  minutes = 89
  expect(call(58)).toBeUndefined()
  expect(call(1)).toContain('89 minutes and 120 tool calls')
  minutes = 90
  expect(call(1)).toContain('90 minutes')
  minutes = 500
  expect(call(78)).toBeUndefined()
  expect(call(1)).toContain('200 tool calls')
  expect(call(100)).toBeUndefined()
})

test('Play starts and repeated playtests are each warned of once', () => {
  const call = budgetAt(() => 0)
  expect(call(1, 'start_stop_play', { is_start: true })).toBeUndefined()
  expect(call(5, 'start_stop_play', { is_start: false })).toBeUndefined()
  expect(call(1, 'playtest', { a: 1, b: 2 })).toBeUndefined()
  expect(call(1, 'playtest', { b: 2, a: 1 })).toContain('You have started Play 3 times this turn.')
  expect(call(1, 'playtest', { a: 1, b: 2 })).toContain('exactly the same input')
  expect(call(1, 'playtest', { a: 1, b: 2 })).toBeUndefined()
})

test('a call that keeps failing unchanged is refused, then ends the turn', () => {
  const guard = createRepeatGuard()
  const fail = (times: number, scope = '') => {
    for (let i = 0; i < times; i += 1)
      guard.onFailure('edit_script', { path: 'A', n: [1, { x: 1, y: undefined }] }, scope)
  }
  const check = (scope = '') => guard.check('edit_script', { n: [1, { x: 1 }], path: 'A' }, scope)

  fail(2)
  fail(3, 'helper:')
  expect(check().action).toBe('allow')
  fail(1)
  expect(guard.check('edit_script', { path: 'B', n: [1, { x: 1 }] }).action).toBe('allow')
  expect(guard.check('edit_script', { path: 'A', n: [1, { x: 2 }] }).action).toBe('allow')
  expect([check(), check(), check(), check()].map(({ action }) => action)).toEqual(['deny', 'deny', 'deny', 'stop'])
  expect(check('helper:')).toMatchObject({ action: 'deny', reason: expect.stringContaining('failed 3 times in a row') })

  guard.onSuccess('edit_script', { path: 'A', n: [1, { x: 1 }] })
  fail(2)
  expect(check().action).toBe('allow')
})

test('a forgotten checklist is brought to mind every 15 calls', () => {
  const nudge = createChecklistNudge()
  const item = (content: string, status: TodoItem['status']): TodoItem => ({ content, activeForm: content, status })
  const items = [item('Shop', 'completed'), item('Door', 'in_progress'), item('Sound', 'pending')]
  const call = (times: number, list = items) => {
    let last: string | undefined
    for (let i = 0; i < times; i += 1) last = nudge.onToolDone('script_read', list)
    return last
  }

  expect(call(14)).toBeUndefined()
  expect(call(1)).toContain('last 15 tool calls (2 of 3 items still open; in progress: "Door")')
  expect(call(14)).toBeUndefined()
  expect(nudge.onToolDone('task_list', items)).toBeUndefined()
  expect(call(14)).toBeUndefined()
  call(1, [item('Shop', 'completed')])
  expect(call(14)).toBeUndefined()
  expect(call(1, [item('Shop', 'pending')])).toContain('(1 of 1 items still open)')
})
