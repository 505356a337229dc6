/*
 * Holds the code that the film shows in its tool calls. Longer scripts come from text files in the
 * sources folder, short ones are written inline, and all are plain strings once the module has
 * loaded.
 */
import { sourceReader } from '../sources.ts'

/**
 * Vite resolves this call at build time, so its arguments must stay literals. The raw query yields
 * file text instead of a module, and eager loading makes it available without an await.
 */
const read = sourceReader(import.meta.glob<string>('./sources/*', { query: '?raw', import: 'default', eager: true }))

export const ISLAND_CODE = read('island.luau')
export const LAVA_CODE = read('lava.luau')
export const CRACKS_CODE = read('cracks.luau')
export const TITAN_BLOCKOUT_CODE = read('titan-blockout.luau')
export const TITAN_EYES_CODE = read('titan-eyes.luau')
export const TITAN_RIG_CODE = read('titan-rig.luau')
export const HUD_BUILD_CODE = read('hud-build.luau')
export const HUD_STYLE_CODE = read('hud-style.luau')
export const SHIELD_BUTTON_CODE = read('shield-button.luau')
export const LIGHTING_CODE = read('lighting.luau')
export const EMBERS_CODE = read('embers.luau')
export const PILLARS_CODE = read('pillars.luau')
export const POST_CODE = read('post-effects.luau')
export const PART_COUNT_CODE = 'return #workspace.Arena:GetDescendants()'
export const MATERIALS_CODE = 'return true'

export const ARENA_LAVA = read('arena-lava.luau')
export const HUD_CLIENT = read('hud-client.luau')
export const PLAYER_SHIELD = read('player-shield.luau')
export const BOSS_CONTROLLER = read('boss-controller.luau')

export const SHIELD_FIX_OLD = 'local function damage(character: Model, amount: number): number\n'
/**
 * Repeats the old line and appends three, so the edit only inserts. These three lines are the
 * added count given in playAndFix.
 */
export const SHIELD_FIX_NEW = `${SHIELD_FIX_OLD}\tif character:GetAttribute("ShieldUp") then\n\t\treturn 0\n\tend\n`

export const RETEST_SERVER = 'task.wait(4)\nprint("PLAYTEST_DONE")'
export const RETEST_CLIENT =
  'local shieldButton = game:GetService("Players").LocalPlayer.PlayerGui:WaitForChild("BossHud").ShieldButton'

export const BLENDER_BLOCKOUT = read('blockout.py')
export const BLENDER_DETAIL = read('detail.py')
export const BLENDER_PAINT = read('paint.py')
