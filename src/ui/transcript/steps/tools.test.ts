/*
 * Checks the words that tool calls get when done, while running and when failed, and which
 * failures are shown at all. The tables call the describers directly with a tool name and its
 * input, without rendering anything.
 */
import { expect, test } from 'vitest'
import { describeAction, showsAsFailed } from './tools.ts'
import { failedActionVerb, presentTense } from './verbs.ts'

/**
 * Shared by the row that adds a query string, which must not keep the endpoint from being read as
 * a place.
 */
const place = '/cloud/v2/universes/7/places/8'

// Covers full, partial and missing input for the same tool. Blank strings count as missing, so a
// path of one space gives way to the keywords, and entries of the wrong type are skipped, so [2,
// 'x', 3] leaves attachments 2 and 3. The last rows are names outside the table; “constructor”
// makes sure that nothing inherited from Object is taken for a tool.
test.each([
  ['edit_script', { target_file: 'game.ServerScriptService.Main', class_name: 'Script' }, 'Created Main'],
  ['edit_script', { target_file: 'game.ServerScriptService.Main' }, 'Edited Main'],
  ['mcp__orvane__edit_script', {}, 'Edited a script'],
  ['script_read', undefined, 'Read a script'],
  ['read_instance', { path: 'Workspace.Arena.SpawnPart' }, 'Read Workspace.Arena.SpawnPart'],
  ['move_instance', { path: 'Workspace.Arena.SpawnPart' }, 'Moved SpawnPart'],
  ['game_tree', { path: ' ', keywords: 'door' }, 'Explored door'],
  ['script_grep', {}, 'Searched for “”'],
  ['search_asset', { query: 'oak' }, 'Searched assets for “oak”'],
  ['look_game', { chart: 'up_and_coming', query: 'obby' }, 'Searched Discover up and coming'],
  ['look_game', { chart: 'new' }, 'Searched Discover new'],
  ['look_game', { url: 'https://x' }, 'Searched a game link'],
  ['look_game', { place_id: 12 }, 'Searched place 12'],
  ['look_game', { universe_id: 'twelve' }, 'Searched games'],
  ['cloud_read', {}, 'Read the live game'],
  ['cloud_read', { endpoint: '/cloud/v2/universes/7' }, 'Read live game settings'],
  ['cloud_write', { endpoint: `${place}?updateMask=name` }, 'Changed live place settings'],
  ['cloud_write', { endpoint: '/server-management/v1/x' }, 'Restarted live servers'],
  ['cloud_write', { endpoint: '/cloud/v2/universes/7:publishMessage' }, 'Sent a message to live servers'],
  ['docs_read', { url: 'https://docs/en/parts/Part.md' }, 'Read Part docs'],
  ['docs_read', { url: 'https://devforum.roblox.com/t/raycasts/91/2' }, 'Read DevForum: raycasts'],
  ['forum_read', { url: 'https://forum/t/raycasts/91' }, 'Read DevForum: raycasts'],
  ['docs_search', { query: 'tween', source: 'forum' }, 'Searched DevForum for “tween”'],
  ['library_docs', { library: '/owner/roact/v1', query: 'refs' }, 'Searched roact docs for “refs”'],
  ['play_input', { kind: 'mouse' }, 'Sent mouse input'],
  ['play_input', {}, 'Sent input'],
  ['start_stop_play', { is_start: false }, 'Stopped playtest'],
  ['upload_image', { attachment_indexes: [2, 'x', 3] }, 'Uploaded attachments 2, 3'],
  ['upload_image', { attachment_indexes: [1] }, 'Uploaded attachment 1'],
  ['upload_image', {}, 'Uploaded attached image(s)'],
  ['generate_material', {}, 'Generated material'],
  ['view_assets', { asset_ids: [1, 2, 3] }, 'Viewed 3 assets'],
  ['view_assets', { asset_ids: [1] }, 'Viewed an asset'],
  ['view_assets', {}, 'Viewed assets'],
  ['ask_question', {}, 'Asked '],
  ['offer_action', {}, 'offer action '],
  ['mcp__other_server__read_file', {}, 'read file '],
  ['constructor', {}, 'constructor '],
])('%s with %j reads "%s"', (text, toolInput, expected) => {
  const { verb, target } = describeAction({ text, toolInput })
  // The space is put in regardless, which is why a call without a target is expected to end in
  // one.
  expect(`${verb.done} ${target}`).toBe(expected)
})

// No input is given, so the words depend on the verb alone. A name outside the table stands in as
// its own verb and fails as a plain “action”.
test.each([
  ['ask_question', 'Asking Questions', 'Attempted ask'],
  ['mechanic_reference', 'Looked up…', 'Attempted action'],
  ['enter_plan_mode', 'Switched to…', 'Skipped'],
  ['generate_texture', 'Re-texturing', 'Attempted action'],
  ['constructor', 'constructor…', 'Attempted action'],
])('%s is %s while it runs and %s when it failed', (text, running, failed) => {
  const { verb } = describeAction({ text })
  expect([presentTense(verb), failedActionVerb(verb)]).toEqual([running, failed])
})

// The flag alone is not enough: a failed read stays unmarked, whereas a failed edit, Luau run or
// switch to plan mode is shown. A missing flag counts as no failure.
test.each([
  ['edit_script', true, true],
  ['edit_script', undefined, false],
  ['script_read', true, false],
  ['execute_luau', true, true],
  ['enter_plan_mode', true, true],
])('%s with the error flag %s shows as failed: %s', (tool, toolError, shown) => {
  expect(showsAsFailed(tool, toolError)).toBe(shown)
})
