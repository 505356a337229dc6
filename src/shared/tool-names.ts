/** Every tool that the agent knows by name. Stored chats keep these names, so none is ever taken out again. */

import type { PermissionKind } from './reviews.ts'

export const STUDIO_SERVER = 'mcp__orvane__'
const PLAN_SERVER = 'mcp__orvane_plan__'

/** The Studio tool server's tools in the order in which it offers them. */
const SERVER_TOOLS = {
  askQuestion: 'ask_question',
  enterPlanMode: 'enter_plan_mode',
  pickAsset: 'pick_asset',
  setTaskList: 'task_list',
  updatePlanProgress: 'update_plan_progress',
  suggestNextSteps: 'suggest_next_steps',
  showResult: 'show_result',
  offerAction: 'offer_action',
  manifest: 'project_manifest',
  gameTree: 'game_tree',
  glob: 'glob',
  readInstance: 'read_instance',
  scriptRead: 'script_read',
  scriptSearch: 'script_search',
  scriptGrep: 'script_grep',
  studioState: 'get_studio_state',
  consoleOutput: 'get_console_output',
  docsSearch: 'docs_search',
  libraryDocs: 'library_docs',
  mechanicReference: 'mechanic_reference',
  docsRead: 'docs_read',
  screenCapture: 'screen_capture',
  searchAsset: 'search_asset',
  viewAssets: 'view_assets',
  lookGame: 'look_game',
  cloudRead: 'cloud_read',
  cloudWrite: 'cloud_write',
  findLook: 'find_look',
  findTextures: 'find_textures',
  findIcons: 'find_icons',
  resolveImageIds: 'resolve_image_ids',
  editScript: 'edit_script',
  deployLayoutTemplate: 'deploy_layout_template',
  createInstance: 'create_instance',
  updateInstance: 'update_instance',
  moveInstance: 'move_instance',
  deleteInstance: 'delete_instance',
  executeLuau: 'execute_luau',
  insertAsset: 'insert_asset',
  uploadImage: 'upload_image',
  generateModel: 'generate_model',
  generateMaterial: 'generate_material',
  generateTexture: 'generate_texture',
  segmentMesh: 'segment_mesh',
  playtest: 'playtest',
  startStopPlay: 'start_stop_play',
  playInput: 'play_input',
  clickGui: 'click_gui',
  activateSkill: 'activate_skill',
  visualCheck: 'visual_check',
  uiLayoutCheck: 'ui_layout_check',
  shareUiScreenshot: 'share_ui_screenshot',
  sharePlayMotion: 'share_play_motion',
  memoryRead: 'memory_read',
  memoryWrite: 'memory_write',
  memoryDelete: 'memory_delete',
  blenderRunPython: 'blender_run_python',
  blenderScreenshot: 'blender_screenshot',
  blenderImport: 'blender_import',
  blenderUploadImage: 'blender_upload_image',
} as const

const PLAN_TOOLS = { proposePlan: 'propose_plan', updatePlan: 'update_plan', readPlan: 'read_plan' } as const

/** No server offers these any more; stored chats still show them. */
const RETIRED_TOOLS = {
  inspect: 'inspect_instance',
  robloxDocs: 'roblox_docs',
  forumSearch: 'forum_search',
  forumRead: 'forum_read',
} as const

type Qualified<Tools extends Record<string, string>, Server extends string> = {
  readonly [Key in keyof Tools]: `${Server}${Tools[Key]}`
}

const qualified = <Tools extends Record<string, string>, Server extends string>(tools: Tools, server: Server) =>
  Object.fromEntries(Object.entries(tools).map(([key, tool]) => [key, server + tool])) as Qualified<Tools, Server>

export const STUDIO_TOOL_NAMES = {
  ...qualified(SERVER_TOOLS, STUDIO_SERVER),
  ...qualified(PLAN_TOOLS, PLAN_SERVER),
  ...qualified(RETIRED_TOOLS, STUDIO_SERVER),
}

export type ServerToolName = (typeof SERVER_TOOLS)[keyof typeof SERVER_TOOLS]

/** Bare names, in the order in which the server registers its tools. */
export const SERVER_TOOL_ORDER: readonly ServerToolName[] = Object.values(SERVER_TOOLS)

const names = STUDIO_TOOL_NAMES

export const READ_ONLY_TOOL_NAMES: readonly string[] = [
  names.manifest,
  names.gameTree,
  names.glob,
  names.readInstance,
  names.scriptRead,
  names.scriptSearch,
  names.scriptGrep,
  names.studioState,
  names.consoleOutput,
  names.docsSearch,
  names.docsRead,
  names.libraryDocs,
  names.mechanicReference,
  names.searchAsset,
  names.resolveImageIds,
  names.findIcons,
  names.findTextures,
  names.findLook,
  names.screenCapture,
  names.activateSkill,
  names.viewAssets,
  names.lookGame,
  names.cloudRead,
  names.memoryRead,
]

/**
 * Run without asking anyone. No tool that changes the place may ever stand here.
 * @alias
 */
export const AUTO_APPROVED_TOOL_NAMES = READ_ONLY_TOOL_NAMES

/** The tools that change the place, with the permission that lets each run unasked. */
export const MUTATING_TOOL_KINDS: ReadonlyMap<string, PermissionKind> = new Map([
  [names.editScript, 'edit'],
  [names.executeLuau, 'execute'],
  [names.createInstance, 'execute'],
  [names.updateInstance, 'execute'],
  [names.moveInstance, 'execute'],
  [names.deleteInstance, 'execute'],
  [names.playInput, 'execute'],
  [names.playtest, 'execute'],
  [names.startStopPlay, 'execute'],
  [names.visualCheck, 'execute'],
  [names.uiLayoutCheck, 'execute'],
  [names.shareUiScreenshot, 'execute'],
  [names.sharePlayMotion, 'execute'],
  [names.deployLayoutTemplate, 'execute'],
  [names.clickGui, 'execute'],
  [names.cloudWrite, 'execute'],
  [names.insertAsset, 'asset'],
  [names.uploadImage, 'asset'],
  [names.generateModel, 'asset'],
  [names.generateMaterial, 'asset'],
  [names.generateTexture, 'asset'],
  [names.segmentMesh, 'asset'],
  [names.blenderRunPython, 'execute'],
  [names.blenderImport, 'asset'],
  [names.blenderUploadImage, 'asset'],
] as const)

export const MUTATING_TOOL_NAMES: readonly string[] = [...MUTATING_TOOL_KINDS.keys()]

/** Asked for every time, whatever the chat allows. */
export const ALWAYS_REVIEW_TOOL_NAMES: ReadonlySet<string> = new Set([names.cloudWrite])

export const AGENT_TOOL_NAMES: readonly string[] = [
  ...READ_ONLY_TOOL_NAMES,
  ...MUTATING_TOOL_NAMES,
  names.memoryWrite,
  names.memoryDelete,
  names.enterPlanMode,
  names.pickAsset,
  names.setTaskList,
  names.updatePlanProgress,
  names.suggestNextSteps,
  names.offerAction,
  names.showResult,
  names.blenderScreenshot,
]

export const PLAN_TOOL_NAMES: readonly string[] = [names.proposePlan, names.updatePlan]

export const PLAN_READ_TOOL_NAMES: readonly string[] = [names.readPlan]

export const BLENDER_TOOL_NAMES: readonly string[] = [
  names.blenderRunPython,
  names.blenderScreenshot,
  names.blenderImport,
  names.blenderUploadImage,
]

export const MEMORY_TOOL_NAMES: readonly string[] = [names.memoryRead, names.memoryWrite, names.memoryDelete]

/** Hand images to the model or need them: withheld from a model that reads text only. */
export const IMAGE_TOOL_NAMES: readonly string[] = [
  names.screenCapture,
  names.visualCheck,
  names.uploadImage,
  names.blenderScreenshot,
]

/** Act on the chat itself: never offered to subagents. */
export const CHAT_SURFACE_TOOL_NAMES: readonly string[] = [
  names.askQuestion,
  names.enterPlanMode,
  names.pickAsset,
  names.proposePlan,
  names.updatePlan,
  names.readPlan,
  names.setTaskList,
  names.updatePlanProgress,
  names.suggestNextSteps,
  names.offerAction,
  names.showResult,
  names.memoryWrite,
  names.memoryDelete,
  names.shareUiScreenshot,
  names.sharePlayMotion,
]

const SERVER_PREFIX = /^mcp__(?:orvane|tesselyn)(?:_plan)?__/

/** The tool's own name, without the server it belongs to. */
export const bareToolName = (name: string): string => name.replace(SERVER_PREFIX, '')

/** Whether it matters that a call of this tool ran: it acts on the place, the game or the memory. */
export function hasSideEffects(tool: string): boolean {
  const name = STUDIO_SERVER + bareToolName(tool)
  return MUTATING_TOOL_KINDS.has(name) || name === names.memoryWrite || name === names.memoryDelete
}

/** What one run can do, fixed when it starts. */
export interface RunCaps {
  vision?: boolean
  memory?: boolean
  blender?: boolean
}

/** The tools that a run in this mode may use. */
export function toolsForMode(mode: 'ask' | 'agent', caps: RunCaps = {}): string[] {
  const withheld = new Set([
    ...(caps.vision === false ? IMAGE_TOOL_NAMES : []),
    ...(caps.memory === false ? MEMORY_TOOL_NAMES : []),
    ...(caps.blender === true ? [] : BLENDER_TOOL_NAMES),
  ])
  const base =
    mode === 'ask' ? READ_ONLY_TOOL_NAMES : [...AGENT_TOOL_NAMES, ...PLAN_TOOL_NAMES, ...PLAN_READ_TOOL_NAMES]
  return [...base, names.askQuestion].filter((name) => !withheld.has(name))
}
