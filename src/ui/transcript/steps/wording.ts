import { hasSideEffects } from '../../../shared/tool-names.ts'
import { baseName, str, type ToolCall, toolInput, toolOf } from '../tool-call.ts'

/** A tool call in words: what was done, and to what. */
export interface Wording {
  verb: string
  target: string
}

type Describe = (call: ToolCall) => [verb: string, target: string]

const said =
  (verb: string, target = ''): Describe =>
  () => [verb, target]

/** Names what the first of these fields holds. */
const named =
  (verb: string, keys: string[], fallback: string): Describe =>
  (call) => [verb, keys.map((key) => str(call, key)).find(Boolean) ?? fallback]

/** Names the last part of the path in this field. */
const leaf =
  (verb: string, key: string, fallback: string): Describe =>
  (call) => [verb, baseName(str(call, key) ?? fallback)]

/** Quotes what was searched for. */
const sought =
  (verb: string, what: string, key = 'query'): Describe =>
  (call) => [verb, `${what} “${str(call, key) ?? ''}”`]

const memory =
  (verb: string): Describe =>
  (call) => [verb, `memory: ${str(call, 'name') ?? 'topic'}`]

const readThread: Describe = (call) => [
  'Read',
  `DevForum: ${str(call, 'url')?.split('/t/')[1]?.split('/')[0] ?? 'thread'}`,
]

const readDocs: Describe = (call) => {
  const url = str(call, 'url')
  if (url?.includes('//devforum.')) return readThread(call)
  const page = url?.split('/').at(-1)?.replace(/\.md$/, '')
  return ['Read', `${page ?? ''} docs`]
}

const listOf = (call: ToolCall, key: string): unknown[] => {
  const list = toolInput(call)[key]
  return Array.isArray(list) ? list : []
}

const WORDINGS = new Map<string, Describe>(
  Object.entries({
    edit_script: (call) => [
      str(call, 'class_name') ? 'Created' : 'Edited',
      baseName(str(call, 'target_file') ?? 'a script'),
    ],
    script_read: leaf('Read', 'target_file', 'a script'),
    inspect_instance: named('Read', ['path'], 'an instance'),
    read_instance: named('Read', ['path'], 'an instance'),
    glob: named('Matched', ['pattern'], 'paths'),
    project_manifest: said('Mapped', 'the place'),
    game_tree: named('Explored', ['path', 'keywords'], 'the tree'),
    script_search: sought('Searched', 'for', 'keywords'),
    script_grep: sought('Searched', 'for'),
    search_asset: sought('Searched', 'assets for'),
    find_icons: sought('Searched', 'icons for'),
    find_textures: sought('Searched', 'textures for'),
    find_look: sought('Searched', 'looks for'),
    look_game: (call) => ['Searched', gameTarget(call)],
    cloud_read: (call) => ['Read', cloudCallTarget(str(call, 'endpoint'))],
    cloud_write: (call) => {
      const target = cloudCallTarget(str(call, 'endpoint'))
      if (target === LIVE_SERVERS) return ['Restarted', target]
      return [target === SERVER_MESSAGE ? 'Sent' : 'Changed', target]
    },
    roblox_docs: readDocs,
    docs_read: readDocs,
    forum_read: readThread,
    forum_search: sought('Searched', 'DevForum for'),
    docs_search: (call) => sought('Searched', str(call, 'source') === 'forum' ? 'DevForum for' : 'docs for')(call),
    mechanic_reference: sought('Looked up', 'reference'),
    library_docs: (call) => {
      const library = str(call, 'library') ?? 'library'
      // An id such as "/owner/name" says the name after its owner.
      const name = (library.startsWith('/') && library.split('/')[2]) || library
      return sought('Searched', `${name} docs for`)(call)
    },
    get_studio_state: said('Checked', 'Studio state'),
    get_console_output: said('Read', 'console output'),
    execute_luau: named('Ran', ['description'], 'Luau code'),
    play_input: (call) => ['Sent', `${str(call, 'kind') ?? ''} input`.trim()],
    start_stop_play: (call) => [toolInput(call).is_start ? 'Started' : 'Stopped', 'playtest'],
    insert_asset: named('Inserted', ['asset_name', 'asset_id'], 'an asset'),
    upload_image: (call) => {
      const numbers = listOf(call, 'attachment_indexes').filter((index) => typeof index === 'number')
      if (numbers.length === 0) return ['Uploaded', 'attached image(s)']
      return ['Uploaded', `attachment${numbers.length === 1 ? '' : 's'} ${numbers.join(', ')}`]
    },
    generate_model: named('Generated', ['prompt'], 'a model'),
    generate_material: (call) => ['Generated', `material ${str(call, 'material_id') ?? ''}`.trim()],
    generate_texture: named('Re-textured', ['instance_path'], 'a mesh'),
    segment_mesh: named('Split', ['instance_path'], 'a mesh'),
    blender_run_python: said('Ran', 'Python in Blender'),
    blender_screenshot: said('Rendered', 'the Blender scene'),
    blender_import: named('Imported', ['name'], 'a Blender model'),
    blender_upload_image: named('Uploaded', ['name', 'image'], 'a Blender image'),
    screen_capture: said('Captured', 'the viewport'),
    activate_skill: (call) => {
      const name = str(call, 'name')
      return ['Loaded', name ? `skill ${name}` : 'skill catalog']
    },
    ui_layout_check: said('Measured', 'the UI layout'),
    visual_check: named('Screenshotted', ['label'], 'the UI'),
    share_ui_screenshot: named('Shared', ['label'], 'UI screenshot'),
    share_play_motion: named('Shared', ['label'], 'play motion'),
    playtest: said('Playtested', 'the game'),
    update_project_notes: said('Updated', 'project memory'),
    memory_read: memory('Read'),
    memory_write: memory('Saved'),
    memory_delete: memory('Removed'),
    ask_question: said('Asked'),
    pick_asset: said('Chose', 'an asset'),
    create_instance: named('Created', ['name', 'class_name'], 'instance'),
    move_instance: leaf('Moved', 'path', 'instance'),
    delete_instance: leaf('Deleted', 'path', 'instance'),
    update_instance: leaf('Updated', 'path', 'instance'),
    resolve_image_ids: (call) => ['Resolved', `${listOf(call, 'asset_ids').length} image id(s)`],
    Agent: named('Delegated', ['description'], 'a task'),
    enter_plan_mode: said('Switched to', 'plan mode'),
    propose_plan: said('Proposed', 'a plan'),
    update_plan: said('Updated', 'the plan'),
    read_plan: said('Read', 'the plan'),
    task_list: said('Set', 'checklist'),
    update_plan_progress: said('Ticked', 'checklist'),
    suggest_next_steps: said('Suggested', 'next steps'),
    view_assets: (call) => {
      const count = listOf(call, 'asset_ids').length
      if (count === 1) return ['Viewed', 'an asset']
      return ['Viewed', count > 1 ? `${count} assets` : 'assets']
    },
    deploy_layout_template: named('Deployed', ['layout'], 'a layout template'),
    click_gui: leaf('Clicked', 'instance_path', 'a button'),
  } satisfies Record<string, Describe>),
)

export function describeAction(call: ToolCall): Wording {
  const tool = toolOf(call)
  const [verb, target] = WORDINGS.get(tool)?.(call) ?? [tool.replaceAll('_', ' '), '']
  return { verb, target }
}

const CHARTS = new Map([
  ['trending', 'trending'],
  ['playing', 'top playing'],
  ['up_and_coming', 'up and coming'],
  ['revisited', 'revisited'],
])

function gameTarget(call: ToolCall): string {
  const chart = str(call, 'chart')
  if (chart) return `Discover ${CHARTS.get(chart) ?? chart}`
  const query = str(call, 'query')
  if (query) return `games for “${query}”`
  if (str(call, 'url')) return 'a game link'
  const { place_id: placeId, universe_id: universeId } = toolInput(call)
  if (typeof placeId === 'number') return `place ${placeId}`
  return typeof universeId === 'number' ? `universe ${universeId}` : 'games'
}

const LIVE_SERVERS = 'live servers'
const SERVER_MESSAGE = 'a message to live servers'

const CLOUD_TARGETS: [path: RegExp, target: string][] = [
  [/^\/analytics-/, 'live analytics'],
  [/^\/game-passes\//, 'game passes'],
  [/^\/developer-products\//, 'developer products'],
  [/^\/ads-management\//, 'ad campaigns'],
  [/^\/toolbox-service\//, 'Creator Store'],
  [/^\/assets\//, 'an asset'],
  [/^\/virtual-events\//, 'events'],
  [/^\/thumbnail-personalization-api\//, 'thumbnails'],
  [/^\/place-version-history-api\//, 'version history'],
  [/^\/server-management\//, LIVE_SERVERS],
  [/^\/creator-configs-public-api\//, 'live config'],
  [/\/user-restrictions/, 'bans'],
  [/\/secrets/, 'secrets'],
  [/\/notifications/, 'a notification'],
  [/\/groups\//, 'a group'],
  [/\/users\//, 'a player'],
  [/\/instances\//, 'a published instance'],
  [/:restartServers$/, LIVE_SERVERS],
  [/:publishMessage$/, SERVER_MESSAGE],
  [/\/places\/[^/]+$/, 'live place settings'],
  [/^\/cloud\/v2\/universes\/[^/]+$/, 'live game settings'],
]

/** What a call to the published game's web interface is about. */
export function cloudCallTarget(endpoint = ''): string {
  const path = endpoint.split('?')[0] ?? ''
  return CLOUD_TARGETS.find(([pattern]) => pattern.test(path))?.[1] ?? 'the live game'
}

/** Each verb's running form, and how a failed attempt at it is called. */
const TENSES = new Map<string, [running: string, attempted?: string]>(
  Object.entries({
    Edited: ['Editing', 'edit'],
    Created: ['Creating', 'create'],
    Read: ['Reading', 'read'],
    Inspected: ['Inspecting', 'inspect'],
    Mapped: ['Mapping', 'map'],
    Explored: ['Exploring', 'explore'],
    Searched: ['Searching', 'search'],
    Checked: ['Checking', 'check'],
    Ran: ['Running', 'run'],
    Sent: ['Sending', 'send'],
    Changed: ['Changing', 'change'],
    Restarted: ['Restarting', 'restart'],
    Inserted: ['Inserting', 'insert'],
    Uploaded: ['Uploading', 'upload'],
    Generated: ['Generating', 'generate'],
    Captured: ['Capturing', 'capture'],
    Delegated: ['Delegating to', 'delegate'],
    Asked: ['Asking Questions', 'ask'],
    Started: ['Starting', 'start'],
    Stopped: ['Stopping', 'stop'],
    Playtested: ['Playtesting', 'playtest'],
    Screenshotted: ['Screenshotting', 'screenshot'],
    Shared: ['Sharing', 'share'],
    Loaded: ['Loading', 'load'],
    Updated: ['Updating', 'update'],
    Moved: ['Moving', 'move'],
    Deleted: ['Deleting', 'delete'],
    Resolved: ['Resolving', 'resolve'],
    Proposed: ['Proposing', 'propose'],
    Suggested: ['Suggesting', 'suggest'],
    Deployed: ['Deploying', 'deploy'],
    Clicked: ['Clicking', 'click'],
    Matched: ['Matching', 'match'],
    Set: ['Setting', 'set'],
    Cleared: ['Clearing', 'clear'],
    Chose: ['Choosing', 'choose'],
    Ticked: ['Updating', 'update'],
    Measured: ['Measuring', 'measure'],
    Imported: ['Importing', 'import'],
    Rendered: ['Rendering'],
    'Re-textured': ['Re-texturing'],
    Split: ['Splitting'],
  } satisfies Record<string, [string, string?]>),
)

export const presentTense = (verb: string): string =>
  TENSES.get(verb)?.[0] ?? (verb.endsWith('ing') ? verb : `${verb}…`)

/** These have no running form, but can fail. */
const ATTEMPTS: Record<string, string> = { Saved: 'save', Removed: 'remove' }

export const attemptedAction = (verb: string): string => TENSES.get(verb)?.[1] ?? ATTEMPTS[verb] ?? 'action'

export const failedActionVerb = (verb: string): string =>
  verb === 'Switched to' ? 'Skipped' : `Attempted ${attemptedAction(verb)}`

const NOUNS = new Map([
  ['Playtested', 'playtest of'],
  ['Mapped', 'map of'],
  ['Explored', 'look at'],
  ['Measured', 'check of'],
  ['Screenshotted', 'screenshot of'],
  ['Captured', 'screenshot of'],
  ['Rendered', 'render of'],
  ['Changed', 'change to'],
  ['Restarted', 'restart of'],
])

/** Names a call where its verb is left out: the bare target would read "Discarded the game" for a playtest. */
export const callNoun = ({ verb, target }: Wording): string | undefined =>
  NOUNS.has(verb) ? `${NOUNS.get(verb)} ${target}` : undefined

/** The plan's tools, which can be declined or refused, and two tools that only stored chats still hold. */
const OTHER_ATTEMPT_TOOLS = [
  'enter_plan_mode',
  'propose_plan',
  'update_plan',
  'generate_mesh',
  'generate_procedural_model',
]

/** Its failure left something undone. Any other tool fails quietly: the agent just looks elsewhere. */
export const isRealAttemptTool = (tool: string): boolean => hasSideEffects(tool) || OTHER_ATTEMPT_TOOLS.includes(tool)

export const showsAsFailed = (tool: string, toolError?: boolean): boolean =>
  toolError === true && isRealAttemptTool(tool)
