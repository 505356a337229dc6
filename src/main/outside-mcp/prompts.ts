// The MCP prompts of a session, which clients show as slash commands.
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js'
import { z } from 'zod'
import { SKILL_DESCRIPTIONS, SKILL_NAMES, type SkillName } from '../skills/skill-catalogue.ts'

/**
 * One slash command before it is registered. The text is built anew for each use, because it
 * depends on the request.
 */
interface ExternalPrompt {
  name: string
  description: string
  message(request?: string): string
}

const BUILD_GAME_PROMPT = 'build_game'
/**
 * These skills get no slash command. The list does not itself decide what activate_skill accepts.
 */
const NO_PROMPT_SKILLS: SkillName[] = ['blender', 'ui-theme-studs', 'ui-theme-rounded', 'ui-pipeline']
const EXTERNAL_SKILL_PROMPT_NAMES = SKILL_NAMES.filter((name) => !NO_PROMPT_SKILLS.includes(name))

/**
 * A slash command can be the first message of a conversation, so both kinds of prompt begin by
 * sending the agent to the guide.
 */
const GUIDE_STEP = 'If you have not called orvane_guide in this conversation, call it first.'

/**
 * The position in this list gives a step its number, and the sixth step refers to "steps 4 and 5"
 * by number. After adding, removing or moving a step, check that reference.
 */
const BUILD_GAME_STEPS = [
  `${GUIDE_STEP} Then call project_manifest, read what the place already has, and extend it instead of replacing it.`,
  'Call activate_skill with name "game-design". Before building, define from the brief the core loop, the art direction (palette, materials, lighting mood), the spatial layout and an acceptance checklist.',
  'Build one polished vertical slice first: real meshes for named objects (search_asset, then generate_model), designed lighting and atmosphere, finished UI (activate_skill with name "ui-create"), and feedback and audio on every interaction. Activate further skills as needed (round-game-loop, combat-and-hit-detection, networking, data-stores, assets, animations).',
  'Verify the slice: run playtest, drive the core loop with real player controls (play_input, click_gui), read the resulting state back, fix every failure and re-run the affected checks.',
  "Look at it. In Play, take a screen_capture from the player's view in each key state (start, mid-game, goal reached, each UI screen) and run visual_check on the UI. Also capture the world from spawn at eye level, as a wide establishing shot and near the goal (camera_position, look_at_position). Visual quality decides whether it is done: a bare baseplate, an empty default sky or a thin strip of blocks on a flat slab fails. Fix the weakest point and capture again.",
  'Expand to the full requested scope, repeating steps 4 and 5 for each addition.',
  'Report in plain language what the player can do and how to try it, what you chose or assumed, and what you did not verify, stated as unverified.',
]

/**
 * A request of nothing but spaces counts as none and gives the fallback. Otherwise it is trimmed:
 * " add a shop " becomes "The user's request: add a shop".
 */
const withRequest = (request: string | undefined, fallback: string): string =>
  request?.trim() ? `The user's request: ${request.trim()}` : fallback

const buildGamePrompt: ExternalPrompt = {
  name: BUILD_GAME_PROMPT,
  description:
    'Build a polished, playtested Roblox game or level end to end: design, vertical slice, verification, visual check, honest report.',
  // The request comes before the steps, with an empty line between them, and index 0 is printed as
  // "1.".
  message: (request) =>
    [
      withRequest(
        request,
        'Build a game in the open Studio place. The user has not given a brief yet: take it from the conversation, or ask one focused question if there is nothing to go on.',
      ),
      '',
      'Work through these steps in order and do not skip any:',
      ...BUILD_GAME_STEPS.map((step, index) => `${index + 1}. ${step}`),
    ].join('\n'),
}

/**
 * The skill's name serves three times: as the slash command, as the key of its description and as
 * the argument the agent is told to pass to activate_skill.
 */
const skillPrompt = (name: SkillName): ExternalPrompt => ({
  name,
  description: SKILL_DESCRIPTIONS[name],
  message: (request) =>
    [
      `${GUIDE_STEP} Then call activate_skill with name "${name}" and follow it.`,
      withRequest(
        request,
        'Then apply it to what the user is working on in this conversation; ask one focused question if that is unclear.',
      ),
    ].join('\n'),
})

/**
 * Built once when the module loads and shared by the sessions. That works because an entry holds
 * no state of a session.
 */
const EXTERNAL_PROMPTS = [buildGamePrompt, ...EXTERNAL_SKILL_PROMPT_NAMES.map(skillPrompt)]

/**
 * Call this once for a server: the MCP library refuses a second prompt of the same name. For the
 * same reason no skill that gets a prompt may be called build_game.
 */
export function offerPrompts(server: McpServer): void {
  const argsSchema = { request: z.string().optional().describe('What you want done. Optional.') }
  for (const { name, description, message } of EXTERNAL_PROMPTS) {
    // The prompt runs nothing itself. It hands the client one user message, and the agent acts on
    // that.
    server.registerPrompt(name, { description, argsSchema }, ({ request }) => ({
      messages: [{ role: 'user', content: { type: 'text', text: message(request) } }],
    }))
  }
}
