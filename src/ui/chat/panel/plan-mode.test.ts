/*
 * Checks two pure rules of plan mode on hand-made rows: which row offers the way out, and when
 * switching on earns a marker row.
 */
import { expect, test } from 'vitest'
import { call, row } from '../../testing/log-rows-fixture.ts'
import { latestPlanSwitchId, shouldAppendPlanModeMarker } from './plan-mode.ts'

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
  // These values meet all the conditions, so one changed field is enough to withhold the marker.
  const turnedOn = { prev: false, next: true, logLength: 3, fromLoad: false, busy: false }
  expect(shouldAppendPlanModeMarker({ ...turnedOn, ...change })).toBe(marked)
})
