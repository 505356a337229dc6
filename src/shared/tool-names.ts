/** Every tool that the agent knows by name. Stored chats keep these names, so none is ever taken out again. */

import type { PermissionKind } from './reviews.ts'

export const STUDIO_SERVER = 'mcp__orvane__'
const PLAN_SERVER = 'mcp__orvane_plan__'

/** What one run can do, fixed when it starts. */
export interface RunCaps {
  vision?: boolean
  memory?: boolean
  blender?: boolean
}

interface CommonFields {
  name: string
  /** Withheld from a run that lacks one of these. "vision": hands images to the model or needs them. */
  needs?: readonly (keyof RunCaps)[]
  /** Acts on the chat itself: never offered to subagents. */
  actsOnChat?: true
}

/** A tool that needs no permission. */
interface UnreviewedTool extends CommonFields {
  access:
    | 'read' // Only reads. Runs in both modes without asking anyone, so no tool that changes the place may have it.
    | 'question' // Asks the user, in both modes.
    | 'memory' // Writes the memory, in Agent mode.
    | 'none' // Does anything else that changes neither the place nor the account, in Agent mode.
}

/** A tool that changes the place, the published game or the user's account. Offered in Agent mode. */
interface ReviewedTool extends CommonFields {
  /** The permission that lets the tool run unasked. */
  access: PermissionKind
  /** Starts Play, or does so when it needs it, and drives the game while it works. */
  startsPlay: boolean
  /** The agent has to check the place afterwards. */
  owesCheck: boolean
  /** Waits for the user whatever the chat allows: every time, or until the user has approved one call in the chat. */
  alwaysReviewed?: 'every-call' | 'first-call'
}

/** The Studio tool server's tools in the order in which it offers them. */
const SERVER_TOOLS = {
  askQuestion: { name: 'ask_question', access: 'question', actsOnChat: true },
  enterPlanMode: { name: 'enter_plan_mode', access: 'none', actsOnChat: true },
  pickAsset: { name: 'pick_asset', access: 'none', actsOnChat: true },
  setTaskList: { name: 'task_list', access: 'none', actsOnChat: true },
  updatePlanProgress: { name: 'update_plan_progress', access: 'none', actsOnChat: true },
  suggestNextSteps: { name: 'suggest_next_steps', access: 'none', actsOnChat: true },
  showResult: { name: 'show_result', access: 'none', actsOnChat: true },
  offerAction: { name: 'offer_action', access: 'none', actsOnChat: true },
  manifest: { name: 'project_manifest', access: 'read' },
  gameTree: { name: 'game_tree', access: 'read' },
  glob: { name: 'glob', access: 'read' },
  readInstance: { name: 'read_instance', access: 'read' },
  scriptRead: { name: 'script_read', access: 'read' },
  scriptSearch: { name: 'script_search', access: 'read' },
  scriptGrep: { name: 'script_grep', access: 'read' },
  studioState: { name: 'get_studio_state', access: 'read' },
  consoleOutput: { name: 'get_console_output', access: 'read' },
  docsSearch: { name: 'docs_search', access: 'read' },
  libraryDocs: { name: 'library_docs', access: 'read' },
  mechanicReference: { name: 'mechanic_reference', access: 'read' },
  docsRead: { name: 'docs_read', access: 'read' },
  screenCapture: { name: 'screen_capture', access: 'read', needs: ['vision'] },
  searchAsset: { name: 'search_asset', access: 'read' },
  viewAssets: { name: 'view_assets', access: 'read' },
  lookGame: { name: 'look_game', access: 'read' },
  cloudRead: { name: 'cloud_read', access: 'read' },
  cloudWrite: {
    name: 'cloud_write',
    access: 'execute',
    startsPlay: false,
    owesCheck: false,
    alwaysReviewed: 'every-call',
  },
  findLook: { name: 'find_look', access: 'read' },
  findTextures: { name: 'find_textures', access: 'read' },
  findIcons: { name: 'find_icons', access: 'read' },
  resolveImageIds: { name: 'resolve_image_ids', access: 'read' },
  editScript: { name: 'edit_script', access: 'edit', startsPlay: false, owesCheck: true },
  deployLayoutTemplate: { name: 'deploy_layout_template', access: 'execute', startsPlay: false, owesCheck: true },
  createInstance: { name: 'create_instance', access: 'execute', startsPlay: false, owesCheck: true },
  updateInstance: { name: 'update_instance', access: 'execute', startsPlay: false, owesCheck: true },
  moveInstance: { name: 'move_instance', access: 'execute', startsPlay: false, owesCheck: true },
  deleteInstance: { name: 'delete_instance', access: 'execute', startsPlay: false, owesCheck: true },
  executeLuau: { name: 'execute_luau', access: 'execute', startsPlay: false, owesCheck: true },
  insertAsset: { name: 'insert_asset', access: 'asset', startsPlay: false, owesCheck: true },
  uploadImage: { name: 'upload_image', access: 'asset', startsPlay: false, owesCheck: false, needs: ['vision'] },
  generateModel: { name: 'generate_model', access: 'asset', startsPlay: false, owesCheck: false },
  generateMaterial: { name: 'generate_material', access: 'asset', startsPlay: false, owesCheck: false },
  generateTexture: { name: 'generate_texture', access: 'asset', startsPlay: false, owesCheck: false },
  segmentMesh: { name: 'segment_mesh', access: 'asset', startsPlay: false, owesCheck: false },
  playtest: { name: 'playtest', access: 'execute', startsPlay: true, owesCheck: false },
  startStopPlay: { name: 'start_stop_play', access: 'execute', startsPlay: true, owesCheck: false },
  playInput: { name: 'play_input', access: 'execute', startsPlay: false, owesCheck: false },
  clickGui: { name: 'click_gui', access: 'execute', startsPlay: false, owesCheck: false },
  activateSkill: { name: 'activate_skill', access: 'read' },
  visualCheck: { name: 'visual_check', access: 'execute', startsPlay: true, owesCheck: false, needs: ['vision'] },
  uiLayoutCheck: { name: 'ui_layout_check', access: 'execute', startsPlay: true, owesCheck: false },
  shareUiScreenshot: {
    name: 'share_ui_screenshot',
    access: 'execute',
    startsPlay: true,
    owesCheck: false,
    actsOnChat: true,
  },
  sharePlayMotion: {
    name: 'share_play_motion',
    access: 'execute',
    startsPlay: true,
    owesCheck: false,
    actsOnChat: true,
  },
  memoryRead: { name: 'memory_read', access: 'read', needs: ['memory'] },
  memoryWrite: { name: 'memory_write', access: 'memory', needs: ['memory'], actsOnChat: true },
  memoryDelete: { name: 'memory_delete', access: 'memory', needs: ['memory'], actsOnChat: true },
  blenderRunPython: {
    name: 'blender_run_python',
    access: 'execute',
    // Python can leave Blender's sandbox and run programs on the user's computer.
    alwaysReviewed: 'first-call',
    startsPlay: false,
    owesCheck: false,
    needs: ['blender'],
  },
  blenderScreenshot: { name: 'blender_screenshot', access: 'none', needs: ['vision', 'blender'] },
  blenderImport: { name: 'blender_import', access: 'asset', startsPlay: false, owesCheck: false, needs: ['blender'] },
  blenderUploadImage: {
    name: 'blender_upload_image',
    access: 'asset',
    startsPlay: false,
    owesCheck: false,
    needs: ['blender'],
  },
} as const satisfies Record<string, UnreviewedTool | ReviewedTool>

/** Offered by a server of their own, in Agent mode. */
const PLAN_TOOLS = { proposePlan: { name: 'propose_plan' }, updatePlan: { name: 'update_plan' } } as const
const PLAN_READ_TOOLS = { readPlan: { name: 'read_plan' } } as const

/** No server offers these any more; stored chats still show them. */
const RETIRED_TOOLS = {
  inspect: { name: 'inspect_instance' },
  robloxDocs: { name: 'roblox_docs' },
  forumSearch: { name: 'forum_search' },
  forumRead: { name: 'forum_read' },
} as const

type Named = Record<string, { readonly name: string }>

type Qualified<Tools extends Named, Server extends string> = {
  readonly [Key in keyof Tools]: `${Server}${Tools[Key]['name']}`
}

const qualified = <Tools extends Named, Server extends string>(tools: Tools, server: Server) =>
  Object.fromEntries(Object.entries(tools).map(([key, { name }]) => [key, server + name])) as Qualified<Tools, Server>

const planNames = qualified(PLAN_TOOLS, PLAN_SERVER)
const planReadNames = qualified(PLAN_READ_TOOLS, PLAN_SERVER)

export const STUDIO_TOOL_NAMES = {
  ...qualified(SERVER_TOOLS, STUDIO_SERVER),
  ...planNames,
  ...planReadNames,
  ...qualified(RETIRED_TOOLS, STUDIO_SERVER),
}

type ServerTool = (typeof SERVER_TOOLS)[keyof typeof SERVER_TOOLS]

export type ServerToolName = ServerTool['name']

export type ReviewedToolName = Extract<ServerTool, ReviewedTool>['name']

type NameIn<Tools extends Named> = Tools[keyof Tools]['name']

/** Every tool of Orvane's, by its bare name. */
export type ToolName =
  ServerToolName | NameIn<typeof PLAN_TOOLS> | NameIn<typeof PLAN_READ_TOOLS> | NameIn<typeof RETIRED_TOOLS>

const serverTools: readonly ((UnreviewedTool | ReviewedTool) & { name: ServerToolName })[] = Object.values(SERVER_TOOLS)
const reviewedTools = serverTools.filter((tool) => 'startsPlay' in tool)

const qualifiedNames = (tools: readonly { name: string }[]): readonly string[] =>
  tools.map(({ name }) => STUDIO_SERVER + name)

const withAccess = (access: UnreviewedTool['access']) =>
  qualifiedNames(serverTools.filter((tool) => tool.access === access))

const thatNeed = (cap: keyof RunCaps) => qualifiedNames(serverTools.filter(({ needs }) => needs?.includes(cap)))

/** Bare names, in the order in which the server registers its tools. */
export const SERVER_TOOL_ORDER: readonly ServerToolName[] = serverTools.map(({ name }) => name)

export const READ_ONLY_TOOL_NAMES = withAccess('read')

/**
 * Run without asking anyone.
 * @alias
 */
export const AUTO_APPROVED_TOOL_NAMES = READ_ONLY_TOOL_NAMES

/** The tools that wait for the user, with the permission that lets each run unasked. */
export const MUTATING_TOOL_KINDS: ReadonlyMap<string, PermissionKind> = new Map(
  reviewedTools.map(({ name, access }) => [STUDIO_SERVER + name, access]),
)

export const MUTATING_TOOL_NAMES: readonly string[] = [...MUTATING_TOOL_KINDS.keys()]

const alwaysReviewed = (calls: ReviewedTool['alwaysReviewed']): ReadonlySet<string> =>
  new Set(qualifiedNames(reviewedTools.filter((tool) => tool.alwaysReviewed === calls)))

export const ALWAYS_REVIEW_TOOL_NAMES = alwaysReviewed('every-call')

export const FIRST_CALL_REVIEW_TOOL_NAMES = alwaysReviewed('first-call')

export const AGENT_TOOL_NAMES: readonly string[] = [
  ...READ_ONLY_TOOL_NAMES,
  ...MUTATING_TOOL_NAMES,
  ...withAccess('memory'),
  ...withAccess('none'),
]

export const PLAN_TOOL_NAMES: readonly string[] = Object.values(planNames)

export const PLAN_READ_TOOL_NAMES: readonly string[] = Object.values(planReadNames)

export const BLENDER_TOOL_NAMES = thatNeed('blender')

export const MEMORY_TOOL_NAMES = thatNeed('memory')

export const IMAGE_TOOL_NAMES = thatNeed('vision')

export const CHAT_SURFACE_TOOL_NAMES: readonly string[] = [
  ...qualifiedNames(serverTools.filter(({ actsOnChat }) => actsOnChat)),
  ...PLAN_TOOL_NAMES,
  ...PLAN_READ_TOOL_NAMES,
]

/** The tools that hold Play while they work, by their bare names. */
export const PLAY_TOOLS: ReadonlySet<string> = new Set(
  reviewedTools.filter(({ startsPlay }) => startsPlay).map(({ name }) => name),
)

/** The tools after which the agent owes a check of the place, by their bare names. */
export const CHECK_OWED_TOOLS: ReadonlySet<string> = new Set(
  reviewedTools.filter(({ owesCheck }) => owesCheck).map(({ name }) => name),
)

const SERVER_PREFIX = /^mcp__(?:orvane|tesselyn)(?:_plan)?__/

/** The tool's own name, without the server it belongs to. */
export const bareToolName = (name: string): string => name.replace(SERVER_PREFIX, '')

const WITH_SIDE_EFFECTS = new Set([...MUTATING_TOOL_NAMES, ...withAccess('memory')])

/** Whether it matters that a call of this tool ran: it acts on the place, the game or the memory. */
export const hasSideEffects = (tool: string): boolean => WITH_SIDE_EFFECTS.has(STUDIO_SERVER + bareToolName(tool))

/** The tools that a run in this mode may use. */
export function toolsForMode(mode: 'ask' | 'agent', caps: RunCaps = {}): string[] {
  const withheld = new Set([
    ...(caps.vision === false ? IMAGE_TOOL_NAMES : []),
    ...(caps.memory === false ? MEMORY_TOOL_NAMES : []),
    ...(caps.blender === true ? [] : BLENDER_TOOL_NAMES),
  ])
  const base =
    mode === 'ask' ? READ_ONLY_TOOL_NAMES : [...AGENT_TOOL_NAMES, ...PLAN_TOOL_NAMES, ...PLAN_READ_TOOL_NAMES]
  return [...base, ...withAccess('question')].filter((name) => !withheld.has(name))
}
