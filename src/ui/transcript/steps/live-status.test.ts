/*
 * Checks the words and the orb of the line at the bottom of a running turn. A wait between calls
 * goes through resolveWaitingLive and a running call through statusOfCall, while orbStateForLive
 * picks the orb from the key and tool of either status. Times are passed in as plain numbers, so
 * each threshold is tested at its exact edge.
 */
import { expect, test } from 'vitest'
import { call } from '../../testing/log-rows-fixture.ts'
import {
  ASKING,
  liveActivityFromInputStart,
  nextPlanningWaitAt,
  orbStateForLive,
  resolveWaitingLive,
  statusOfCall,
} from './live-status.ts'
import { buildActionOp } from './step-model.ts'
import { LONG_PROGRESS_TOOLS } from './tools.ts'

// A threshold belongs to the new words: 11,999 ms still plans, while 12,000 ms already has the
// next words and names 20,000 as the next change. The last stage has no next change. The slow and
// long waits have no orb of their own and fall back to breathing by the prefix of their key.
test.each([
  [0, 'planning', 'Planning next moves…', 'composing', 12_000],
  [11_999, 'planning', 'Planning next moves…', 'composing', 12_000],
  [12_000, 'waiting-still', 'Still planning next moves…', 'weaving', 20_000],
  [20_000, 'waiting-slow', 'Taking longer than expected…', 'breathing', 45_000],
  [45_000, 'waiting-long', 'Always planning next moves…', 'breathing', undefined],
])('a wait of %i ms is "%s"', (waited, statusKey, words, orb, next) => {
  // Takes all time as active, so that the wait from 500 to 500 + waited is exactly waited.
  const elapsed = (from: number, to: number) => to - from
  const status = resolveWaitingLive({ modelReached: false, startedAt: 500, elapsed, now: 500 + waited })
  expect([status.statusKey, `${status.lead} ${status.detail}`]).toEqual([statusKey, words])
  expect(orbStateForLive(status)).toBe(orb)
  expect(nextPlanningWaitAt(waited)).toBe(next)
  // Once the model has answered, the wait counts as 0 ms however long it lasts, so the words never
  // move past the first stage.
  const between = resolveWaitingLive({ modelReached: true, startedAt: 500, elapsed, now: 500 + waited })
  expect(between.statusKey).toBe('planning')
})

// The first row gives both a reason and an activity, and the reason wins. An activity key is no
// wait and carries no tool, so its orb is the general one.
test.each([
  [{ waitReason: 'provider', activity: ASKING }, 'waiting-provider', 'connecting'],
  [{ waitReason: 'startup' }, 'waiting-startup', 'breathing'],
  [{ activity: ASKING }, 'activity:Asking Questions', 'working'],
  [{}, 'planning', 'composing'],
] as const)('a wait with %j', (wait, statusKey, orb) => {
  const status = resolveWaitingLive({ modelReached: true, elapsed: () => 0, ...wait })
  expect(status.statusKey).toBe(statusKey)
  expect(orbStateForLive(status)).toBe(orb)
})

// Words made for the time of writing come first; otherwise the call is described with an empty
// input, so the detail cannot depend on arguments.
test.each([
  ['propose_plan', 'Writing', 'plan'],
  ['script_read', 'Reading', 'script…'],
  ['execute_luau', 'Running', 'Luau…'],
  ['screen_capture', 'Capturing', 'the viewport'],
  ['Agent', 'Delegating to', 'sub-agent…'],
  ['ask_question', 'Asking', 'Questions'],
])('%s begins as "%s %s"', (tool, lead, detail) => {
  expect(liveActivityFromInputStart(tool)).toEqual({ lead, detail })
})

test('a tool whose verb has no running form shows nothing before it is done', () => {
  expect(liveActivityFromInputStart('memory_write')).toBeUndefined()
})

/**
 * A call without a result that is not parked, so its words depend on the tool, the input and the
 * time alone.
 */
const running = (tool: string, input = {}, ms = 0) => statusOfCall(buildActionOp(call(tool, input)), ms, false)

// The bare "…" is the fallback for a call with nothing to name. LiveStatusLine looks for exactly
// this text to join it to the lead without a space.
test.each([
  ['execute_luau', {}, 'Luau…'],
  ['execute_luau', { description: 'Anchoring every part' }, 'Anchoring every part'],
  ['create_instance', { name: 'Instance' }, 'Instance'],
  ['search_asset', {}, 'assets for “”'],
  ['pick_asset', {}, '…'],
])('%s with %j shows "%s" while it runs', (tool, input, detail) => {
  expect(running(tool, input).detail).toBe(detail)
})

// Only tools in LONG_PROGRESS_TOOLS change their words with time, so script_read reads the same
// after 30 seconds. Both limits, 8000 and 20,000, already belong to the later words.
test.each([
  ['script_read', 30_000, 'Reading script…'],
  ['execute_luau', 7999, 'Running Luau…'],
  ['execute_luau', 8000, 'Still running Luau…'],
  ['execute_luau', 20_000, 'Taking longer than expected…'],
])('%s after %i ms is "%s"', (tool, ms, words) => {
  const { lead, detail } = running(tool, {}, ms)
  expect(`${lead} ${detail}`).toBe(words)
})

test('no call that may take long reads as done while it runs', () => {
  // Goes through the set itself, so a tool added to it is checked without a new row here.
  const leads = [...LONG_PROGRESS_TOOLS].map((tool) => running(tool).lead)
  // Comparing the leads left over with an empty list makes a failure print the wrong ones.
  expect(leads.filter((lead) => !/ing\b/.test(lead))).toEqual([])
})

// "constructor" is a name that plain objects inherit, so a careless lookup by tool name would find
// a function instead of falling back to "working". Being parked and having a review key each
// suffice to hide the orb.
test.each([
  [{ statusKey: 'row-1', tool: 'glob' }, 'searching'],
  [{ statusKey: 'row-1', tool: 'edit_script' }, 'solving'],
  [{ statusKey: 'row-1', tool: 'playtest' }, 'listening'],
  [{ statusKey: 'row-1', tool: 'Agent' }, 'connecting'],
  [{ statusKey: 'row-1', tool: 'constructor' }, 'working'],
  [{ statusKey: 'row-1', tool: 'glob', parked: true }, undefined],
  [{ statusKey: 'waiting-review:row-1', tool: 'glob' }, undefined],
])('the orb of %j is %s', (status, orb) => {
  expect(orbStateForLive(status)).toBe(orb)
})
