/*
 * Checks the sentence that sums up a group of calls, and its count of changed lines. Short helpers
 * pair a call with an answer through buildActionOp, so the summary gets ops made the same way as
 * those in the transcript steps.
 */
import { expect, test } from 'vitest'
import { call, failure, result } from '../../testing/log-rows-fixture.ts'
import type { LogEntry } from '../log-entry.ts'
import type { ActionOp } from './action-op.ts'
import { buildActionOp } from './step-model.ts'
import { summarizeActions } from './summary.ts'

/**
 * Without an answer the call gets a plain result, so each op here has ended. The answer may still
 * be replaced: a propose_plan cut off by "Run stopped" is settled as done, which is why its case
 * reads "Proposed a plan".
 */
const op = (tool: string, input = {}, answer: LogEntry = result()): ActionOp => buildActionOp(call(tool, input), answer)
const read = (file: string) => op('script_read', { target_file: file })
/**
 * The input is spread last and can add class_name, which turns "Edited" into "Created" when such
 * an edit stands alone.
 */
const edit = (input: object, added: number, removed = 0) =>
  op('edit_script', { target_file: 'game.Door', ...input }, result('ok', { diffStat: { added, removed } }))

// Clauses do not simply follow the order of the calls: a refused delete before a search still
// gives "Searched once, cancelled Door". A failed read counts as explored, while a failed change
// is "attempted". A playtest with a verdict counts as run even if it did not pass, so one
// incomplete and one good run give "2 times, 1 did not pass".
test.each<[ActionOp[], string]>([
  [[read('game.A'), read('game.B'), op('glob')], 'Explored 2 files, searched once'],
  [
    [op('update_instance', { path: 'W.Door' }), op('create_instance', { name: 'Key' }, failure('x'))],
    'Updated Door, attempted Key',
  ],
  [[op('glob'), op('script_read', { target_file: 'game.A' }, failure('x'))], 'Explored A, searched once'],
  [
    [op('delete_instance', { path: 'W.Door' }, failure('Rejected by user')), op('glob')],
    'Searched once, cancelled Door',
  ],
  [[op('glob', {}, failure('Run stopped')), op('glob', {}, failure('Studio disconnected'))], 'Cancelled 2 actions'],
  [
    [op('click_gui'), op('playtest', {}, failure('Rejected by user'))],
    'Clicked a button, cancelled playtest of the game',
  ],
  [[op('click_gui'), op('click_gui'), op('click_gui')], 'Clicked 3 times'],
  [[op('screen_capture'), op('ui_layout_check')], 'Took 1 screenshot, measured the UI layout'],
  [[op('enter_plan_mode'), op('propose_plan', {}, failure('x'))], 'Switched to plan mode, attempted a plan'],
  [[op('propose_plan', {}, failure('The user discarded this plan. Do not build it.'))], 'Cancelled a plan'],
  [[op('propose_plan', {}, failure('Run stopped'))], 'Proposed a plan'],
  [[op('enter_plan_mode'), op('propose_plan')], 'Switched to plan mode, proposed a plan'],
  [
    [op('playtest', {}, failure('Verification: INCOMPLETE (0 passed, 0 failed).')), op('playtest')],
    'Playtested 2 times, 1 did not pass',
  ],
  [
    [op('delete_instance', { path: 'W.Door' }, result('lost', { toolError: true, outcomeUnknown: true }))],
    'Outcome unknown for Door',
  ],
  [[op('blender_run_python'), op('blender_run_python')], 'Ran Python in Blender 2 times'],
  [
    [op('generate_model', { prompt: 'a barrel' }), op('generate_texture', { instance_path: 'W.Barrel' })],
    'Added a barrel, re-textured W.Barrel',
  ],
  [
    [op('cloud_write', { endpoint: '/cloud/v2/universes/7:restartServers' }), op('find_icons'), op('find_look')],
    'Restarted live servers, searched 2 times',
  ],
  [[op('insert_asset')], 'Added 1 asset'],
  [[op('insert_asset', { asset_name: 'Oak' })], 'Added Oak'],
  [[op('execute_luau')], 'Ran Luau'],
  [[op('execute_luau', { description: 'Anchor all' })], 'Ran Luau (Anchor all)'],
  [[op('play_input', { kind: 'mouse' })], 'Sent mouse input'],
  [[op('play_input'), op('start_stop_play')], 'Playtested 2 times'],
  [[op('start_stop_play', { is_start: true })], 'Started playtest'],
  [[op('generate_texture', {}, failure('x'))], 'Attempted a mesh'],
  [[edit({}, 3, 1), edit({ class_name: 'Script' }, 4)], 'Edited 2 files'],
  [[edit({ class_name: 'Script' }, 3)], 'Created Door'],
  [
    [op('Agent', { description: 'Map the lobby' }), op('ask_question')],
    'Delegated “Map the lobby”, asked clarifying questions',
  ],
])('%#: %s', (ops, text) => {
  // Joining the clauses checks their order and that only the first one starts with a capital,
  // besides their wording.
  expect(
    summarizeActions(ops)
      .clauses.map((clause) => clause.text)
      .join(', '),
  ).toBe(text)
})

// The sums are 3 + 4 = 7 added and 1 + 0 = 1 removed. Counting the refused edit as well would give
// 16 and 10.
test('only edits that went through count their lines', () => {
  const refused = op('edit_script', {}, result('Rejected by user', { diffStat: { added: 9, removed: 9 } }))
  expect(summarizeActions([edit({}, 3, 1), edit({}, 4), refused])).toMatchObject({ added: 7, removed: 1 })
})
