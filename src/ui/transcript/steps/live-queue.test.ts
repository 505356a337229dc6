/*
 * Checks which call of a run counts as live at a given moment and when it gives way, then how a
 * run is split around that call. The clock is passed in as a number, so no test waits. Both tests
 * share the module's set of settled ids, into which one id is put before they run.
 */
import { expect, test } from 'vitest'
import { call, result, thought } from '../../testing/log-rows-fixture.ts'
import { actionsOf, type RunItem } from './action-op.ts'
import { computeLiveActionQueue, markToolSettled, splitRun } from './live-queue.ts'
import { buildActionOp } from './step-model.ts'

/** A call that began at one time and, when told, ended at another. */
const action = (from: number, to?: number, tool = 'script_read', toolUseId?: string): RunItem => ({
  kind: 'action',
  op: buildActionOp(
    call(tool, {}, { createdAt: from, toolUseId }),
    to === undefined ? undefined : result('ok', { createdAt: to }),
  ),
})

/**
 * The moments below are offsets from this base. A queue with nothing to show has a leaveAt of 0,
 * which the table writes as -T because T is added back.
 */
const T = 10_000
// The set is not emptied between tests, so both can build a call with this id that counts as done
// without a result.
markToolSettled('done')

// In "a burst" the calls begin 200 ms apart, within the 600 of a cluster, so the hold is 320 and
// both leave at max(250, 320) = 320. In "a later neighbour" they are 700 apart: the first holds
// until 900, and the second is shown only from then, until 900 + 900 = 1800.
test.each<[string, RunItem[], [after: number, liveIdx: number, leaveAfter: number][]]>([
  [
    'a quick call',
    [action(T, T + 100)],
    [
      [0, 0, 900],
      [899, 0, 900],
      [900, -1, 900],
    ],
  ],
  [
    'a slow call',
    [action(T, T + 2000)],
    [
      [1999, 0, 2000],
      [2000, -1, 2000],
    ],
  ],
  ['a running call', [action(T)], [[60_000, 0, Infinity]]],
  [
    'a burst',
    [action(T, T + 50), action(T + 200, T + 250)],
    [
      [319, 0, 320],
      [320, -1, 320],
    ],
  ],
  [
    'a burst with a slow one',
    [action(T, T + 50), action(T + 600, T + 950)],
    [
      [949, 0, 950],
      [950, -1, 950],
    ],
  ],
  [
    'a neighbour that still runs',
    [action(T, T + 50), action(T + 200)],
    [
      [319, 0, 320],
      [320, 1, Infinity],
    ],
  ],
  [
    'a later neighbour waits its turn',
    [action(T, T + 50), action(T + 700, T + 750)],
    [
      [899, 0, 900],
      [900, 1, 1800],
      [1800, -1, 1800],
    ],
  ],
  ['thoughts between', [{ kind: 'thought', entry: thought() }, action(T)], [[0, 1, Infinity]]],
  ['a subagent', [action(T, undefined, 'Agent')], [[0, -1, -T]]],
  ['a call that is done but for its result', [action(T, undefined, 'glob', 'done'), action(T)], [[0, 1, Infinity]]],
  ['nothing', [], [[0, -1, -T]]],
])('%s', (_, items, moments) => {
  for (const [after, liveIdx, leaveAfter] of moments) {
    expect(computeLiveActionQueue(items, T + after), `after ${after}`).toEqual({
      liveIdx,
      leaveAt: T + leaveAfter,
    })
  }
})

test('what runs beside the live call', () => {
  const items = [action(T), action(T), action(T, T + 5), action(T, undefined, 'glob', 'done')]
  const [live, beside] = actionsOf(items)
  // The finished call behind the live one is in neither list: done holds only what stands before
  // the live call, and beside only what still runs.
  expect(splitRun(items, live)).toEqual({ done: [], beside: [beside] })
  // With no live call the whole run is sorted by whether it still runs, so the settled call lands
  // in done although it has no result.
  expect(splitRun(items)).toEqual({ done: items.slice(2), beside: [live, beside] })
})
