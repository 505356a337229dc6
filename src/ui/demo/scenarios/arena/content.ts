/*
 * Holds the texts, Luau sources, plan and playtest report of the arena scenario. The sources are
 * read as plain text from the folder beside this module, while the prose is written here. The same
 * facts recur in several texts, such as the phase limits and the length of the fight, so they have
 * to be changed together.
 */
import { DEMO_PLAYER } from '../../address.ts'
import { playtestReport, sourceReader } from '../sources.ts'

/**
 * Vite resolves the pattern at build time, so it must stay a literal and is relative to this
 * module. The raw query gives the text of each file, and eager loading makes it available at once,
 * without a promise.
 */
const read = sourceReader(import.meta.glob<string>('./sources/*', { query: '?raw', import: 'default', eager: true }))

export const TERRAIN_CODE = read('terrain.luau')
export const LIGHTING_CODE = read('lighting.luau')
export const GOLEM_CODE = read('golem.luau')
export const BOSS_SOURCE = read('boss-controller.luau')
export const HUD_SOURCE = read('hud-client.luau')
export const HUD_BUILD_CODE = read('build-hud.luau')
export const PLAYTEST_SERVER = read('playtest-server.luau')
export const PLAYTEST_CLIENT = read('playtest-client.luau')

/**
 * Each pair holds a step as a task and the same step as work in progress. The order matters,
 * because arena.ts selects steps by index.
 */
export const CHECKLIST = [
  ['Sculpt the island and its crater', 'Sculpting the island and its crater'],
  ['Add lava and dark lighting', 'Adding lava and dark lighting'],
  ['Build the Magma Golem', 'Building the Magma Golem'],
  ['Write BossController with 3 phases', 'Writing BossController with 3 phases'],
  ['Add the boss health bar', 'Adding the boss health bar'],
  ['Playtest the fight', 'Playtesting the fight'],
] as const

/**
 * The plan lists the task wording of the checklist, so the two cannot drift apart.
 */
const PLAN_STEPS = CHECKLIST.map(([step]) => step)

/**
 * The six points follow the order of CHECKLIST. With 1000 HP, 65 % and 30 % are the 650 and 300 HP
 * that the summary and the playtest name.
 */
const PLAN_BODY = `## Approach

1. Sculpt a basalt island with Terrain and cut a crater into its top.
2. Fill the crater with lava and set dark fog with a warm ember light.
3. Build the Magma Golem from slate parts, with a Humanoid at 1000 HP and a fireball template.
4. Write \`BossController\`, which throws more fireballs from 65 % health on and again from 30 %.
5. Add \`BossHud\`, a health bar at the top of the screen that follows the boss.
6. Playtest the whole fight through all three phases.`

export const PLAN = {
  planId: 'arena-plan-1',
  planSummary: 'Volcano island boss arena',
  planDescription: 'A dark basalt island with a lava crater, a Magma Golem boss with three phases and a health bar.',
  planBody: PLAN_BODY,
  planSteps: PLAN_STEPS,
}

export const TEXTS = {
  thinking:
    'This is a large build, so I should plan it before I touch the place. First the island and its crater, then lava and dark lighting, then the golem, a controller with phases, the health bar, and finally a playtest of the whole fight.',
  approval: 'Plan approved, starting with the island and crater.',
  summary:
    'The arena is ready: a basalt island with a lava crater, dark fog lighting, and a Magma Golem that throws fireballs in three phases, changing at 650 and 300 HP. A health bar at the top of the screen follows the boss. In the playtest the golem went through all three phases and fell after 31.4 seconds.',
  tree: 'Workspace (Baseplate, SpawnLocation), Lighting, ServerScriptService (empty), StarterGui (empty)',
}

/**
 * The damage in the report rises with the phases: 18 in the first, 24 in the second and 30 in the
 * third.
 */
const hit = (damage: number) => `Fireball hit ${DEMO_PLAYER} -${damage}`

/**
 * The last line has to agree with the 31.4 seconds in TEXTS.summary.
 */
export const PLAYTEST_RESULT = playtestReport(46, [
  hit(18),
  hit(18),
  'Phase 2 at 650 HP',
  hit(24),
  'Phase 3 at 300 HP',
  hit(30),
  'Boss defeated in 31.4s',
])
