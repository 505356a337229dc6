import { expect, test } from 'vitest'
import { orbStateForLive } from '../../effects/orb/states.ts'
import {
  LONG_PROGRESS_TOOLS,
  liveActivityFromCall,
  liveActivityFromInputStart,
  nextPlanningWaitAt,
  progressiveLiveLead,
  resolveWaitingLive,
  softLiveDetail,
  statusFromActivityLabel,
} from './live-status.ts'
import { describeAction, presentTense } from './wording.ts'

test.each([
  [0, 'planning', 'Planning next moves…', 'composing', 12_000],
  [11_999, 'planning', 'Planning next moves…', 'composing', 12_000],
  [12_000, 'waiting-still', 'Still planning next moves…', 'weaving', 20_000],
  [20_000, 'waiting-slow', 'Taking longer than expected…', 'breathing', 45_000],
  [45_000, 'waiting-long', 'Always planning next moves…', 'breathing', undefined],
])('a wait of %i ms is "%s"', (waited, statusKey, words, orb, next) => {
  const elapsed = (from: number, to: number) => to - from
  const status = resolveWaitingLive({ modelReached: false, startedAt: 500, elapsed, now: 500 + waited })
  expect([status.statusKey, `${status.lead} ${status.detail}`]).toEqual([statusKey, words])
  expect(orbStateForLive(status)).toBe(orb)
  expect(nextPlanningWaitAt(waited)).toBe(next)
  const between = resolveWaitingLive({ modelReached: true, startedAt: 500, elapsed, now: 500 + waited })
  expect(between.statusKey).toBe('planning')
})

test.each([
  [{ waitReason: 'provider', activity: 'Reading script…' }, 'waiting-provider', 'connecting'],
  [{ waitReason: 'startup' }, 'waiting-startup', 'breathing'],
  [{ activity: ' Reading  script… ' }, 'activity:Reading  script…', 'working'],
  [{ activity: 'Reading' }, 'planning', 'composing'],
  [{ activity: 'Read script…' }, 'planning', 'composing'],
  [{ activity: false }, 'planning', 'composing'],
] as const)('a wait with %j', (wait, statusKey, orb) => {
  const status = resolveWaitingLive({ modelReached: true, elapsed: () => 0, ...wait })
  expect(status.statusKey).toBe(statusKey)
  expect(orbStateForLive(status)).toBe(orb)
})

test.each([
  ['propose_plan', 'Writing plan'],
  ['script_read', 'Reading script…'],
  ['execute_luau', 'Running Luau…'],
  ['screen_capture', 'Capturing the viewport'],
  ['Agent', 'Delegating to sub-agent…'],
  ['memory_write', undefined],
])('%s begins as "%s"', (tool, label) => {
  expect(liveActivityFromInputStart(tool)).toBe(label)
})

test('a questions call keeps its label, which reads back in two parts', () => {
  const label = liveActivityFromCall('ask_question', {}) ?? ''
  expect(label).toBe('Asking Questions')
  expect(statusFromActivityLabel(label)).toMatchObject({ lead: 'Asking', detail: 'Questions' })
})

test.each([
  ['execute_luau', 'Luau code', 'Luau…'],
  ['execute_luau', 'Anchoring every part', 'Anchoring every part'],
  ['search_asset', 'assets for “”', 'assets for “”'],
  ['glob', 'Paths', 'paths…'],
  ['pick_asset', 'an asset', '…'],
])('%s with the target "%s" shows "%s"', (tool, target, detail) => {
  expect(softLiveDetail(tool, target)).toBe(detail)
})

test.each([
  ['Reading', 'script_read', 30_000, 'Reading'],
  ['Running', 'execute_luau', 7999, 'Running'],
  ['Running', 'execute_luau', 8000, 'Still running'],
  ['Delegating to', 'Agent', 9000, 'Still working with'],
  ['Running', 'execute_luau', 20_000, 'Taking longer'],
])('%s of %s after %i ms', (lead, tool, ms, expected) => {
  expect(progressiveLiveLead(lead, tool, ms)).toBe(expected)
})

test('no call that may take long reads as done while it runs', () => {
  const leads = [...LONG_PROGRESS_TOOLS].map((text) => presentTense(describeAction({ text }).verb))
  expect(leads.filter((lead) => !/ing\b/.test(lead))).toEqual([])
})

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
