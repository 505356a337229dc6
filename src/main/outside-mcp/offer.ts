// Which tools outside agents get. They have no chat: no cards, no plans, no review and no subagents.
import {
  AGENT_TOOL_NAMES,
  BLENDER_TOOL_NAMES,
  bareToolName,
  CHAT_SURFACE_TOOL_NAMES,
  MEMORY_TOOL_NAMES,
  STUDIO_TOOL_NAMES,
} from '../../shared/tool-names.ts'

const EXCLUDED = [
  ...CHAT_SURFACE_TOOL_NAMES.filter((name) => !MEMORY_TOOL_NAMES.includes(name)),
  // Every change of the live game needs the user's review.
  STUDIO_TOOL_NAMES.cloudWrite,
  ...BLENDER_TOOL_NAMES,
]

export const IN_APP_ONLY_TOOL_NAMES = EXCLUDED.map(bareToolName)

export const EXTERNAL_TOOL_NAMES = AGENT_TOOL_NAMES.filter((name) => !EXCLUDED.includes(name)).map(bareToolName)

export const EXTERNAL_GUIDE_TOOL = 'orvane_guide'
export const EXTERNAL_UNDO_TOOL = 'undo_script_edits'

// Codex shows its model only about the first 250 characters up front, so the guide is named early.
export const EXTERNAL_INSTRUCTIONS = [
  'Orvane: tools for building Roblox games in the place open in Studio right now. Changes land in the place immediately.',
  'Before the first Roblox task of a conversation, call orvane_guide once (it returns the engineering playbook, the skill list to activate from and the memory index of the project), then project_manifest. The skills are also slash commands (MCP prompts); build_game runs the whole game-design flow.',
  'For a whole game or level, activate the game-design skill first, define the loop and the art direction, validate a polished vertical slice, then complete the requested scope. Test the real player route and controls, not only the code. A playtest result of FAILED, INCOMPLETE or NOT-TESTED is unverified: fix and retest, and report the checks you could not run.',
  'Read before you edit (script_read). Edit script source with edit_script, and instances with create_instance, update_instance, move_instance and delete_instance. Keep execute_luau for data-model work and bulk procedural building (terrain, scatter, lighting): it has no undo. Verify with playtest, get_console_output or ui_layout_check, never by reading code alone.',
  "undo_script_edits reverts this session's edit_script changes, newest first.",
  'If the project syncs scripts from files with Rojo (a *.project.json file in the working folder), edit the script files on disk instead of using edit_script, because Rojo overwrites script edits made in Studio. Use these tools to inspect, playtest and verify.',
].join('\n')

/** A separate judge needs a model endpoint, which a session lacks: the outside agent grades the picture itself. */
export const sanitizeExternalInput = (name: string, input: Record<string, unknown>): Record<string, unknown> =>
  name === 'visual_check' && input.independent ? { ...input, independent: false } : input
