/** The states of the dotted orb, each with its accessible name. */
export const LABELS = {
  working: 'Working…',
  searching: 'Searching…',
  solving: 'Solving…',
  listening: 'Listening…',
  connecting: 'Connecting…',
  weaving: 'Weaving…',
  composing: 'Composing…',
  breathing: 'Thinking…',
  shaping: 'Shaping…',
} as const

export type OrbState = keyof typeof LABELS

/** How long an outgoing state stays while the next one fades in. */
export const ORB_SWAP_MS = 280

/** Every other tool shows the orb at work. */
const TOOLS: Partial<Record<OrbState, string[]>> = {
  searching: [
    'glob',
    'script_search',
    'script_grep',
    'search_asset',
    'look_game',
    'docs_search',
    'forum_search',
    'library_docs',
    'mechanic_reference',
    'resolve_image_ids',
  ],
  solving: [
    'edit_script',
    'execute_luau',
    'create_instance',
    'update_instance',
    'move_instance',
    'delete_instance',
    'click_gui',
    'deploy_layout_template',
  ],
  listening: [
    'screen_capture',
    'visual_check',
    'ui_layout_check',
    'share_ui_screenshot',
    'share_play_motion',
    'playtest',
    'play_input',
    'start_stop_play',
    'ask_question',
  ],
  weaving: [
    'update_project_notes',
    'memory_read',
    'memory_write',
    'memory_delete',
    'activate_skill',
    'task_list',
    'update_plan_progress',
    'update_plan',
  ],
  composing: ['propose_plan', 'suggest_next_steps'],
  connecting: ['Agent'],
}

const TOOL_ORB = new Map(
  Object.entries(TOOLS).flatMap(([state, tools]) => tools.map((tool) => [tool, state as OrbState] as const)),
)

const WAIT_ORB = new Map<string, OrbState>([
  ['planning', 'composing'],
  ['writing', 'composing'],
  ['waiting-still', 'weaving'],
  ['waiting-network', 'connecting'],
  ['waiting-provider', 'connecting'],
])

interface ShownStatus {
  statusKey: string
  tool?: string
  parked?: boolean
}

/** The orb of a live status; none while the user has to decide. */
export function orbStateForLive({ statusKey, tool, parked }: ShownStatus): OrbState | undefined {
  if (parked || statusKey.startsWith('waiting-review')) return undefined
  const waiting = WAIT_ORB.get(statusKey)
  if (waiting) return waiting
  if (statusKey.startsWith('waiting-')) return 'breathing'
  return TOOL_ORB.get(tool ?? '') ?? 'working'
}
