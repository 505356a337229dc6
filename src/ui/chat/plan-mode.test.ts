import { expect, test } from 'vitest'
import { call, row } from '../testing/log-rows.ts'
import {
  findPlanEntryIndex,
  latestPlanSwitchId,
  planSessionAfterRemoval,
  shouldAppendPlanModeMarker,
} from './plan-mode.ts'

test('plan mode can be left where it was turned on last', () => {
  const log = [row('plan-mode', 'on'), call('enter_plan_mode'), call('script_read')]
  expect(latestPlanSwitchId(log)).toBe(log[1]?.id)
  expect(latestPlanSwitchId([call('script_read')])).toBeUndefined()
})

test.each([
  [{}, true],
  [{ prev: true }, false],
  [{ next: false }, false],
  [{ logLength: 0 }, false],
  [{ fromLoad: true }, false],
  [{ busy: true }, false],
])('plan mode turned on with %j marks its place: %s', (change, marked) => {
  const turnedOn = { prev: false, next: true, logLength: 3, fromLoad: false, busy: false }
  expect(shouldAppendPlanModeMarker({ ...turnedOn, ...change })).toBe(marked)
})

test('the session goes on from the last run that stays', () => {
  const log = [row('user', 'a', { runId: 'r1', chainUuid: 'c1' }), row('assistant'), row('user', 'b', { runId: 'r2' })]
  expect(planSessionAfterRemoval(log, 2)).toEqual({ keepSession: true, resumeAt: 'c1' })
  expect(planSessionAfterRemoval(log, 3)).toEqual({ keepSession: true, resumeAt: undefined })
  expect(planSessionAfterRemoval(log, 0)).toEqual({ keepSession: false })
})

test('a plan is found by its own id, not by the call that proposed it', () => {
  expect(
    findPlanEntryIndex([call('propose_plan', {}, { toolUseId: 'p' }), row('plan', '', { toolUseId: 'p' })], 'p'),
  ).toBe(1)
})
