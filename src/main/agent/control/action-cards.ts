/** What the card of a changing call says, except for script edits and Luau, which show their code. */

import { textOf, trimmedText } from '../../../shared/outside-data.ts'
import type { ActionScript } from '../../../shared/reviews.ts'
import { bareToolName, type ReviewedToolName } from '../../../shared/tool-names.ts'
import { describeCloudCall } from '../../studio/open-cloud.ts'

type ToolInput = Record<string, unknown>

function cloudWriteTitle(input: ToolInput): string {
  const call = describeCloudCall(trimmedText(input.method) || 'POST', trimmedText(input.endpoint))
  const files = Array.isArray(input.files) ? input.files.length : 0
  const upload = files === 0 ? '' : files === 1 ? ' and upload a file' : ` and upload ${files} files`
  return `Change the live game: ${call}${upload}`
}

function uploadTitle(input: ToolInput): string {
  const given = Array.isArray(input.attachment_indexes) ? input.attachment_indexes : []
  const indexes = given.filter((index) => typeof index === 'number')
  if (indexes.length === 0) return 'Upload attached image(s) to Roblox'
  return `Upload attachment${indexes.length > 1 ? 's' : ''} ${indexes.join(', ')} to Roblox`
}

const playtestTitle = ({ timeout_seconds: seconds }: ToolInput): string => `Playtest (${Number(seconds) || 10}s)`

type Title = (text: (field: string) => string, input: ToolInput) => string

/** The model's own description may be wrong, so the card always shows more than that. */
const described =
  (operation: string): Title =>
  (text) =>
    text('description') ? `${operation}: ${text('description')}` : operation

const TITLES: Record<Exclude<ReviewedToolName, 'edit_script' | 'execute_luau'>, Title> = {
  cloud_write: (_, input) => cloudWriteTitle(input),
  insert_asset(text) {
    if (text('asset_name')) return `Insert asset “${text('asset_name')}”`
    return text('asset_id') ? `Insert asset ${text('asset_id')}` : 'Insert asset'
  },
  upload_image: (_, input) => uploadTitle(input),
  generate_model: (text) => `Generate a 3D model: ${text('prompt') || 'unspecified'}`,
  generate_material: (text) =>
    text('material_id') ? `Generate material “${text('material_id')}”` : 'Generate material',
  generate_texture: (text) =>
    `Re-texture ${text('instance_path') || 'a mesh'}: ${text('text_prompt') || 'unspecified'}`,
  segment_mesh: (text) => `Split ${text('instance_path') || 'a mesh'} into parts`,
  blender_run_python: () => 'Run Python in Blender',
  blender_upload_image: (text) =>
    text('name') ? `Upload “${text('name')}” to Roblox` : 'Upload a Blender image to Roblox',
  blender_import: (text) =>
    text('name') ? `Import “${text('name')}” into Studio` : 'Import the Blender scene into Studio',
  play_input: (text) =>
    text('kind') ? `Send ${text('kind')} input to the running game` : 'Send input to the running game',
  start_stop_play: (_, input) =>
    input.is_start === true ? 'Start playtest (enter Play mode)' : 'Stop playtest (return to Edit mode)',
  ui_layout_check: () => 'Measure UI layout in Play',
  visual_check: (text) => `Visual-check UI: ${text('question') || 'unspecified'}`,
  share_ui_screenshot: (text) => `Share UI screenshot: ${text('label') || 'UI'}`,
  share_play_motion: (text) => `Share play motion: ${text('label') || 'Motion'}`,
  playtest: (_, input) => playtestTitle(input),
  create_instance: (text, input) => described(`Create ${text('class_name') || 'instance'}`)(text, input),
  update_instance: described('Update instance'),
  move_instance: described('Move instance'),
  delete_instance: described('Delete instance'),
  deploy_layout_template: (text) => `Deploy ${text('layout') || 'layout'} template`,
  click_gui: (text) => `Click ${text('instance_path') || 'GUI element'}`,
}

export function actionTitle(name: string, input: ToolInput): string {
  const tool = bareToolName(name)
  const titles: Partial<Record<string, Title>> = TITLES
  return titles[tool]?.((field) => trimmedText(input[field]), input) ?? tool
}

const ACCOUNT_NOTE = 'to the Roblox asset server via your Studio login.'

/** What the user should know before saying yes. */
const NOTES: Partial<Record<string, string>> = {
  insert_asset:
    'Note: embedded scripts are not removed automatically. After insertion, inspect the asset and delete any Script, LocalScript, or ModuleScript you did not author before using it in the place.',
  upload_image:
    'Note: publishes via your Studio login to the Roblox asset server. Resulting rbxassetid values belong to that account.',
  blender_import: `Note: uploads the meshes, textures and animations ${ACCOUNT_NOTE} The resulting assets belong to that account. An earlier import of this name gets the new shapes and looks. What was put into it stays, and so do copies of it.`,
  blender_upload_image: `Note: uploads the image ${ACCOUNT_NOTE} The resulting asset belongs to that account.`,
  cloud_write:
    'Note: this acts on your published game and Roblox account, not on the place open in Studio. It cannot be undone from Orvane.',
}

export function formatActionDetail(name: string, input: ToolInput): string {
  const tool = bareToolName(name)
  const note = NOTES[tool]
  const detail = baseDetail(tool, input)
  return note ? `${detail}\n\n${note}` : detail
}

function baseDetail(tool: string, input: ToolInput): string {
  if (tool === 'generate_model') return ''
  if (tool === 'blender_run_python') return textOf(input.code)
  const shownAsCode = luauFields(input).map(([field]) => field)
  const rest = Object.entries(input).filter(([field]) => !shownAsCode.includes(field))
  return rest.length === 0 && shownAsCode.length > 0 ? '' : JSON.stringify(Object.fromEntries(rest), null, 2)
}

const LUAU_LABELS = { server_code: 'Server code', client_code: 'Client code', setup_code: 'Setup code' }

const luauFields = (input: ToolInput) => Object.entries(LUAU_LABELS).filter(([field]) => trimmedText(input[field]))

/** The Luau that the call runs in the game. */
export const actionScripts = (input: ToolInput): ActionScript[] =>
  luauFields(input).map(([field, label]) => ({ label, code: textOf(input[field]) }))
