/*
 * Holds one table that says how the page words, groups and animates the calls of each tool, and
 * answers questions about a tool from it. The table becomes a map when the module loads, and the
 * name sets and lookups below read that map. Names arrive as free strings from chats and other
 * servers, so the lookups have an answer for unknown tools as well. The last functions combine the
 * category with a few tool names to decide which calls stand alone and which failures are shown.
 */
import { hasSideEffects, type ReviewedToolName, type ToolName } from '../../../shared/tool-names.ts'
import type { OrbState } from '../../effects/orb/states.ts'
import type { LogEntry } from '../log-entry.ts'
import { str, type ToolCall, toolInput, toolOf } from '../tool-call.ts'
import type { ActionCategory } from './categories.ts'
import {
  type Action,
  actionOf,
  type Describe,
  inputList,
  leaf,
  memoryTopic,
  named,
  readCloud,
  readDocs,
  readThread,
  said,
  saidByName,
  searchedGame,
  searchedLibrary,
  sought,
  uploadedAttachments,
  viewedAssets,
  wroteCloud,
} from './wording.ts'

/** What changes in the place or the published game. Only scripts can be changed back. */
export type ChangeKind = 'script' | 'luau' | 'instance' | 'asset' | 'cloud'

/** The words of the line that says what the agent does right now. */
export interface LiveWords {
  /**
   * The lead is the verb and the detail its object, as in “Searching” and “games”.
   */
  lead: string
  detail: string
}

/** How the page shows the calls of a tool. */
interface ShownTool {
  /**
   * Decides more than the wording of the summary: the edit and delegate categories make a call
   * stand alone, and the plan category makes its failure visible.
   */
  category: ActionCategory
  /**
   * Gets the whole call and returns a verb with a target, so the words can depend on the input.
   */
  action: Describe
  /** The state of the orb while a call runs. */
  orb: OrbState
  /** Shown while the model writes the call, in place of the words for a call without input. */
  whileWritten?: LiveWords
  /**
   * Independent of the category: deploy_layout_template is grouped with instances but changes
   * scripts. The type of TOOLS requires this field for the reviewed tools, so one that changes
   * nothing has to say 'nothing' and cannot be left out by accident.
   */
  changes?: ChangeKind | 'nothing'
  /** Calls may take long, and their live status says so. */
  takesLong?: true
  /** The effect shows outside the steps: as the checklist, the plan's progress or a card under the reply. */
  showsElsewhere?: true
  /** Rows name a script or an instance by its path. */
  namesFile?: true
}

/** "Agent" is the runtime's tool for subagents. "update_project_notes" stands only in stored chats. */
const TOOLS: Record<ToolName | 'Agent' | 'update_project_notes', ShownTool> &
  Record<ReviewedToolName, Required<Pick<ShownTool, 'changes'>>> = {
  ask_question: { category: 'questions', action: said('ask'), orb: 'listening' },
  enter_plan_mode: { category: 'plan', action: said('switchTo', 'plan mode'), orb: 'working' },
  pick_asset: { category: 'search', action: said('choose', 'an asset', '…'), orb: 'working' },
  task_list: { category: 'command', action: said('set', 'checklist'), orb: 'weaving', showsElsewhere: true },
  update_plan_progress: {
    category: 'command',
    action: said('tick', 'checklist'),
    orb: 'weaving',
    showsElsewhere: true,
  },
  suggest_next_steps: {
    category: 'command',
    action: said('suggest', 'next steps'),
    orb: 'composing',
    showsElsewhere: true,
  },
  show_result: { category: 'command', action: saidByName, orb: 'working', showsElsewhere: true },
  offer_action: { category: 'command', action: saidByName, orb: 'working' },
  project_manifest: { category: 'file', action: said('map', 'the place', '…'), orb: 'working' },
  game_tree: { category: 'file', action: named('explore', ['path', 'keywords'], 'the tree'), orb: 'working' },
  glob: { category: 'search', action: named('match', ['pattern'], 'paths', 'paths…'), orb: 'searching' },
  read_instance: {
    category: 'file',
    action: named('read', ['path'], 'an instance', 'instance…'),
    orb: 'working',
    namesFile: true,
  },
  script_read: {
    category: 'file',
    action: leaf('read', 'target_file', 'a script', 'script…'),
    orb: 'working',
    namesFile: true,
  },
  script_search: { category: 'search', action: sought('search', 'for', 'keywords'), orb: 'searching' },
  script_grep: { category: 'search', action: sought('search', 'for'), orb: 'searching' },
  get_studio_state: { category: 'command', action: said('check', 'Studio state'), orb: 'working' },
  get_console_output: { category: 'command', action: said('read', 'console output'), orb: 'working' },
  docs_search: {
    category: 'docs',
    // The describer is built per call because its words depend on the source. Only the exact value
    // 'forum' names DevForum; other values, or none, read as docs.
    action: (call) => sought('search', str(call, 'source') === 'forum' ? 'DevForum for' : 'docs for')(call),
    orb: 'searching',
  },
  library_docs: { category: 'docs', action: searchedLibrary, orb: 'searching' },
  mechanic_reference: { category: 'docs', action: sought('lookUp', 'reference'), orb: 'searching' },
  docs_read: { category: 'docs', action: readDocs, orb: 'working' },
  screen_capture: { category: 'view', action: said('capture', 'the viewport'), orb: 'listening', takesLong: true },
  search_asset: { category: 'search', action: sought('search', 'assets for'), orb: 'searching' },
  view_assets: { category: 'search', action: viewedAssets, orb: 'working' },
  look_game: {
    category: 'search',
    action: searchedGame,
    orb: 'searching',
    whileWritten: { lead: 'Searching', detail: 'games' },
  },
  cloud_read: { category: 'search', action: readCloud, orb: 'working' },
  cloud_write: {
    category: 'command',
    action: wroteCloud,
    orb: 'working',
    whileWritten: { lead: 'Preparing', detail: 'a live game change' },
    changes: 'cloud',
  },
  find_look: { category: 'command', action: sought('search', 'looks for'), orb: 'working' },
  find_textures: { category: 'command', action: sought('search', 'textures for'), orb: 'working' },
  find_icons: { category: 'command', action: sought('search', 'icons for'), orb: 'working' },
  resolve_image_ids: {
    category: 'search',
    // Tells how many ids there are and not which: a list of three reads “3 image id(s)”.
    action: (call) => actionOf('resolve', `${inputList(call, 'asset_ids').length} image id(s)`),
    orb: 'searching',
  },
  edit_script: {
    category: 'edit',
    // A class name in the input marks a new script. With the target game.ServerScriptService.Main
    // the row reads “Created Main” if class_name is set and “Edited Main” if it is missing or
    // empty. The summary depends on this choice of verb to tell creations from edits.
    action: (call) => leaf(str(call, 'class_name') ? 'create' : 'edit', 'target_file', 'a script', 'script…')(call),
    orb: 'solving',
    whileWritten: { lead: 'Editing', detail: 'script' },
    changes: 'script',
    namesFile: true,
  },
  deploy_layout_template: {
    category: 'instance',
    action: named('deploy', ['layout'], 'a layout template', 'layout…'),
    orb: 'solving',
    changes: 'script',
    takesLong: true,
  },
  create_instance: {
    category: 'instance',
    action: named('create', ['name', 'class_name'], 'instance', 'instance…'),
    orb: 'solving',
    changes: 'instance',
  },
  update_instance: {
    category: 'instance',
    action: leaf('update', 'path', 'instance', 'instance…'),
    orb: 'solving',
    changes: 'instance',
  },
  move_instance: {
    category: 'instance',
    action: leaf('move', 'path', 'instance', 'instance…'),
    orb: 'solving',
    changes: 'instance',
  },
  delete_instance: {
    category: 'instance',
    action: leaf('delete', 'path', 'instance', 'instance…'),
    orb: 'solving',
    changes: 'instance',
  },
  execute_luau: {
    category: 'luau',
    action: named('run', ['description'], 'Luau code', 'Luau…'),
    orb: 'solving',
    changes: 'luau',
    takesLong: true,
  },
  insert_asset: {
    category: 'asset',
    action: named('insert', ['asset_name', 'asset_id'], 'an asset', 'asset…'),
    orb: 'working',
    changes: 'asset',
    takesLong: true,
  },
  upload_image: { category: 'asset', action: uploadedAttachments, orb: 'working', changes: 'asset', takesLong: true },
  generate_model: {
    category: 'asset',
    action: named('generate', ['prompt'], 'a model', 'asset…'),
    orb: 'working',
    changes: 'asset',
    takesLong: true,
  },
  generate_material: {
    category: 'asset',
    // The trim removes the space that is left when there is no material id.
    action: (call) => actionOf('generate', `material ${str(call, 'material_id') ?? ''}`.trim()),
    orb: 'working',
    changes: 'asset',
    takesLong: true,
  },
  generate_texture: {
    category: 'asset',
    action: named('retexture', ['instance_path'], 'a mesh'),
    orb: 'working',
    changes: 'asset',
    takesLong: true,
  },
  segment_mesh: {
    category: 'asset',
    action: named('split', ['instance_path'], 'a mesh'),
    orb: 'working',
    changes: 'asset',
    takesLong: true,
  },
  playtest: {
    category: 'play',
    action: said('playtest', 'the game'),
    orb: 'listening',
    changes: 'nothing',
    takesLong: true,
  },
  start_stop_play: {
    category: 'play',
    // A call without is_start reads as a stop.
    action: (call) => actionOf(toolInput(call).is_start ? 'start' : 'stop', 'playtest'),
    orb: 'listening',
    changes: 'nothing',
    takesLong: true,
  },
  play_input: {
    category: 'play',
    // Without a kind the trim leaves just “input”, so the row reads “Sent input”.
    action: (call) => actionOf('send', `${str(call, 'kind') ?? ''} input`.trim()),
    orb: 'listening',
    changes: 'nothing',
    takesLong: true,
  },
  click_gui: {
    category: 'instance',
    action: leaf('click', 'instance_path', 'a button', 'UI…'),
    orb: 'solving',
    changes: 'nothing',
  },
  activate_skill: {
    category: 'docs',
    // Without a name, or with an empty one, the call is worded as loading the catalog.
    action: (call) => actionOf('load', str(call, 'name') ? `skill ${str(call, 'name')}` : 'skill catalog'),
    orb: 'weaving',
    showsElsewhere: true,
  },
  visual_check: {
    category: 'view',
    action: named('screenshot', ['label'], 'the UI'),
    orb: 'listening',
    changes: 'nothing',
    takesLong: true,
  },
  ui_layout_check: {
    category: 'view',
    action: said('measure', 'the UI layout'),
    orb: 'listening',
    changes: 'nothing',
    takesLong: true,
  },
  share_ui_screenshot: {
    category: 'share',
    action: named('share', ['label'], 'UI screenshot'),
    orb: 'listening',
    changes: 'nothing',
  },
  share_play_motion: {
    category: 'share',
    action: named('share', ['label'], 'play motion'),
    orb: 'listening',
    changes: 'nothing',
  },
  memory_read: { category: 'memory', action: memoryTopic('read'), orb: 'weaving' },
  memory_write: { category: 'memory', action: memoryTopic('save'), orb: 'weaving' },
  memory_delete: { category: 'memory', action: memoryTopic('remove'), orb: 'weaving' },
  blender_run_python: {
    category: 'luau',
    action: said('run', 'Python in Blender', 'Python…'),
    orb: 'working',
    changes: 'nothing',
    takesLong: true,
  },
  blender_screenshot: {
    category: 'view',
    action: said('render', 'the Blender scene', 'Blender…'),
    orb: 'working',
    takesLong: true,
  },
  blender_import: {
    category: 'asset',
    action: named('import', ['name'], 'a Blender model', 'Blender…'),
    orb: 'working',
    changes: 'asset',
    takesLong: true,
  },
  blender_upload_image: {
    category: 'asset',
    action: named('upload', ['name', 'image'], 'a Blender image'),
    orb: 'working',
    changes: 'asset',
    takesLong: true,
  },
  propose_plan: {
    category: 'plan',
    action: said('propose', 'a plan'),
    orb: 'composing',
    whileWritten: { lead: 'Writing', detail: 'plan' },
  },
  update_plan: {
    category: 'plan',
    action: said('update', 'the plan'),
    orb: 'weaving',
    whileWritten: { lead: 'Writing', detail: 'plan' },
  },
  read_plan: { category: 'command', action: said('read', 'the plan'), orb: 'working' },
  inspect_instance: {
    category: 'file',
    action: named('read', ['path'], 'an instance', 'instance…'),
    orb: 'working',
    namesFile: true,
  },
  roblox_docs: { category: 'docs', action: readDocs, orb: 'working' },
  forum_search: { category: 'docs', action: sought('search', 'DevForum for'), orb: 'searching' },
  forum_read: { category: 'docs', action: readThread, orb: 'working' },
  update_project_notes: { category: 'memory', action: said('update', 'project memory'), orb: 'weaving' },
  Agent: {
    category: 'delegate',
    action: named('delegate', ['description'], 'a task', 'sub-agent…'),
    orb: 'connecting',
    takesLong: true,
  },
}

/**
 * A map and not the object itself, because looking up a free string such as “constructor” on the
 * object would find an inherited member and treat it as a tool.
 */
const TOOL_BY_NAME = new Map<string, ShownTool>(Object.entries(TOOLS))

/**
 * Collects the names of the tools that have the flag set. It runs while the module loads, so it
 * has to stay below TOOL_BY_NAME.
 */
const namesWith = (flag: 'takesLong' | 'showsElsewhere' | 'namesFile'): ReadonlySet<string> =>
  new Set([...TOOL_BY_NAME].flatMap(([name, tool]) => (tool[flag] ? name : [])))

export const LONG_PROGRESS_TOOLS = namesWith('takesLong')
/**
 * Membership comes from the flag alone: show_result is in the set, while offer_action, which is
 * worded by the same describer, is not.
 */
export const HIDDEN_TRANSCRIPT_TOOL_NAMES = namesWith('showsElsewhere')
/**
 * Holds the tools that read or edit by path. The tools that move, update or delete an instance
 * take a path too but do not set the flag, so they are not in here.
 */
export const FILE_ICON_TOOLS = namesWith('namesFile')

/**
 * Resolves the name with toolOf first, so mcp__orvane__edit_script is worded like edit_script. A
 * tool outside the table is worded by its own name, as in “read file”.
 */
export const describeAction = (call: ToolCall): Action => (TOOL_BY_NAME.get(toolOf(call))?.action ?? saidByName)(call)

/**
 * Expects a name that has already been through toolOf; a prefixed name would miss the map and come
 * back as 'command'. That fallback also means unknown tools are counted as commands.
 */
export const categoryOf = (tool: string): ActionCategory => TOOL_BY_NAME.get(tool)?.category ?? 'command'

/**
 * Unknown tools get the same state as most plain reads, so the caller always has an orb to show.
 */
export const orbOf = (tool: string): OrbState => TOOL_BY_NAME.get(tool)?.orb ?? 'working'

/**
 * Gives undefined in three cases: the tool is unknown, its entry says nothing about changes, or it
 * says 'nothing'. Callers therefore cannot tell a tool that is known to change nothing from one
 * that was never classified.
 */
export function changeKindOf(tool: string): ChangeKind | undefined {
  // The empty object lets an unknown tool be destructured without throwing.
  const { changes } = TOOL_BY_NAME.get(tool) ?? {}
  return changes === 'nothing' ? undefined : changes
}

/**
 * Gives undefined for a tool without such words, so the caller needs words of its own for that
 * case.
 */
export const wordsWhileWritten = (tool: string): LiveWords | undefined => TOOL_BY_NAME.get(tool)?.whileWritten

/**
 * The kind is checked first, so a row that is not a call is never read as one. Without that check
 * its text could be taken for a tool name.
 */
export const isDelegateCall = (row: LogEntry): boolean =>
  row.kind === 'tool-call' && categoryOf(toolOf(row)) === 'delegate'

/** Whether the call always gets a run of its own. */
export function isStandaloneAction(call: LogEntry): boolean {
  const tool = toolOf(call)
  const category = categoryOf(tool)
  // Edits and delegated tasks qualify by category. Luau is matched by name, since its category
  // also holds blender_run_python, which may share a run. Starting a playtest stands alone, but
  // stopping one does not, and is_start has to be exactly true.
  return (
    category === 'edit' ||
    category === 'delegate' ||
    tool === 'execute_luau' ||
    (tool === 'start_stop_play' && toolInput(call).is_start === true)
  )
}

/** Only stored chats still hold these. */
const RETIRED_GENERATORS = ['generate_mesh', 'generate_procedural_model']

/** Whether a failed call left something undone. Failed reads are not shown as failures: the agent looks elsewhere. */
export const isRealAttemptTool = (tool: string): boolean =>
  hasSideEffects(tool) || categoryOf(tool) === 'plan' || RETIRED_GENERATORS.includes(tool)

/**
 * Takes two conditions: an error flag that is exactly true and a tool whose failure matters. A
 * failed edit_script shows as failed, a failed script_read does not, and a flag that is not set
 * yet counts as no failure. The summary uses the same test, apart from playtests that did not
 * pass.
 */
export const showsAsFailed = (tool: string, toolError?: boolean): boolean =>
  toolError === true && isRealAttemptTool(tool)
