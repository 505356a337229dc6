import { expect, test } from 'vitest'
import { MUTATING_TOOL_NAMES } from '../../../shared/tool-names.ts'
import { actionTitle, formatActionDetail } from './action-cards.ts'

test.each([
  ['cloud_write', {}, 'Change the live game: POST '],
  [
    'cloud_write',
    { method: 'patch', endpoint: `/cloud/v2/${'x'.repeat(100)}?secret=1`, files: [{}, {}] },
    `Change the live game: PATCH /cloud/v2/${'x'.repeat(77)}... and upload 2 files`,
  ],
  ['cloud_write', { endpoint: '/a?b=1', files: [{}] }, 'Change the live game: POST /a and upload a file'],
  ['insert_asset', { asset_name: ' Oak ', asset_id: '7' }, 'Insert asset “Oak”'],
  ['insert_asset', { asset_id: '7' }, 'Insert asset 7'],
  ['insert_asset', {}, 'Insert asset'],
  ['upload_image', {}, 'Upload attached image(s) to Roblox'],
  ['upload_image', { attachment_indexes: [2] }, 'Upload attachment 2 to Roblox'],
  ['upload_image', { attachment_indexes: [1, 'x', 3] }, 'Upload attachments 1, 3 to Roblox'],
  ['generate_texture', { text_prompt: 'rust' }, 'Re-texture a mesh: rust'],
  ['play_input', { kind: 'mouse' }, 'Send mouse input to the running game'],
  ['start_stop_play', { is_start: true }, 'Start playtest (enter Play mode)'],
  ['start_stop_play', { is_start: 'true' }, 'Stop playtest (return to Edit mode)'],
  ['playtest', { timeout_seconds: '25' }, 'Playtest (25s)'],
  ['playtest', { timeout_seconds: 'long' }, 'Playtest (10s)'],
  ['playtest', { timeout_seconds: 0 }, 'Playtest (10s)'],
  ['create_instance', { class_name: 'Part', description: 'Add a floor' }, 'Create Part: Add a floor'],
  ['delete_instance', { description: 'Read the list of parts' }, 'Delete instance: Read the list of parts'],
  ['create_instance', { class_name: 'Part' }, 'Create Part'],
  ['deploy_layout_template', {}, 'Deploy layout template'],
  ['deploy_layout_template', { layout: 'shop' }, 'Deploy shop template'],
])('%s with %j is called "%s"', (tool, input, title) => {
  expect(actionTitle(`mcp__orvane__${tool}`, input)).toBe(title)
})

test('no two changes have the same title', () => {
  const shownWithCode = ['mcp__orvane__edit_script', 'mcp__orvane__execute_luau']
  const titles = MUTATING_TOOL_NAMES.filter((name) => !shownWithCode.includes(name)).map((name) =>
    actionTitle(name, {}),
  )
  expect(new Set(titles).size).toBe(titles.length)
})

test.each([
  ['create_instance', { class_name: 'Part' }, '{\n  "class_name": "Part"\n}'],
  ['playtest', { server_code: 'print(1)', timeout_seconds: 5 }, '{\n  "timeout_seconds": 5\n}'],
  ['generate_model', { prompt: 'a tree' }, ''],
  ['blender_run_python', { code: 'import bpy' }, 'import bpy'],
  ['insert_asset', {}, /^\{\}\n\nNote: embedded scripts are not removed/],
  ['cloud_write', {}, /It cannot be undone from Orvane\.$/],
])('the detail of %s', (tool, input, detail) => {
  const text = formatActionDetail(`mcp__orvane__${tool}`, input)
  if (typeof detail === 'string') expect(text).toBe(detail)
  else expect(text).toMatch(detail)
})
