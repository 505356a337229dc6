import type { LogEntry } from '../log-entry.ts'
import { toolInput, toolOf } from '../tool-call.ts'

/** The kinds of work, in the order in which a run's summary names them. Stored chats may hold tools long gone. */
const TOOLS = {
  edit: ['edit_script'],
  file: ['script_read', 'inspect_instance', 'read_instance', 'project_manifest', 'game_tree'],
  search: [
    'glob',
    'script_search',
    'script_grep',
    'search_asset',
    'look_game',
    'cloud_read',
    'resolve_image_ids',
    'pick_asset',
    'view_assets',
  ],
  docs: [
    'roblox_docs',
    'docs_search',
    'docs_read',
    'forum_search',
    'forum_read',
    'library_docs',
    'mechanic_reference',
    'activate_skill',
  ],
  luau: ['execute_luau', 'blender_run_python'],
  play: ['playtest', 'play_input', 'start_stop_play'],
  instance: [
    'create_instance',
    'move_instance',
    'delete_instance',
    'update_instance',
    'deploy_layout_template',
    'click_gui',
  ],
  /** Every tool that stands nowhere else. */
  command: [],
  delegate: ['Agent'],
  asset: [
    'insert_asset',
    'upload_image',
    'generate_model',
    'generate_material',
    'generate_texture',
    'segment_mesh',
    'blender_import',
    'blender_upload_image',
  ],
  view: ['blender_screenshot', 'screen_capture', 'visual_check', 'ui_layout_check'],
  share: ['share_ui_screenshot', 'share_play_motion'],
  memory: ['update_project_notes', 'memory_read', 'memory_write', 'memory_delete'],
  questions: ['ask_question'],
  plan: ['propose_plan', 'update_plan', 'enter_plan_mode'],
} satisfies Record<string, string[]>

export type ActionCategory = keyof typeof TOOLS

export const CATEGORY_ORDER = Object.keys(TOOLS) as ActionCategory[]

const TOOL_CATEGORY = new Map<string, ActionCategory>(
  CATEGORY_ORDER.flatMap((category) => TOOLS[category].map((tool) => [tool, category] as const)),
)

export const categoryOf = (tool: string): ActionCategory => TOOL_CATEGORY.get(tool) ?? 'command'

export const toolsOfCategory = (category: ActionCategory): readonly string[] => TOOLS[category]

export const isDelegateCall = (row: LogEntry): boolean =>
  row.kind === 'tool-call' && categoryOf(toolOf(row)) === 'delegate'

const EXPLORE_CATEGORIES = new Set<ActionCategory>(['file', 'search', 'docs'])

/** Calls of one family may share a run. */
export const actionFamilyOf = (category: ActionCategory): string =>
  EXPLORE_CATEGORIES.has(category) ? 'explore' : category

/** Whether the call always gets a run of its own. */
export function isStandaloneAction(call: LogEntry): boolean {
  const tool = toolOf(call)
  const category = categoryOf(tool)
  return (
    category === 'edit' ||
    category === 'delegate' ||
    tool === 'execute_luau' ||
    (tool === 'start_stop_play' && toolInput(call).is_start === true)
  )
}

/** Their effect shows elsewhere: as the checklist, the plan's progress, a card under the reply. */
export const HIDDEN_TRANSCRIPT_TOOL_NAMES: ReadonlySet<string> = new Set([
  'task_list',
  'update_plan_progress',
  'suggest_next_steps',
  'show_result',
  'activate_skill',
])

/** Their rows name a script or an instance by its path. */
export const FILE_ICON_TOOLS: ReadonlySet<string> = new Set([
  'script_read',
  'read_instance',
  'inspect_instance',
  'edit_script',
])
