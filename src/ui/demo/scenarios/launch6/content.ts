/*
 * Holds the words and canned results of the film, apart from the code that times them. Several
 * facts appear in more than one place, here and in the scenes, so a changed number has to be
 * changed in each of them. The checklist also feeds the plan, which keeps the wording of the two
 * alike.
 */
import { DEMO_PLAYER } from '../../address.ts'
import { playtestReport } from '../sources.ts'

/**
 * Each pair holds two wordings of one step. The scenes pick a step by its index, 0 to 5, and pass
 * 6 at the end, so inserting or moving a row means changing the numbers they pass.
 */
export const CHECKLIST = [
  ['Sculpt the island and lava crater', 'Sculpting the island and lava crater'],
  ['Add dark fog and ember lighting', 'Adding dark fog and ember lighting'],
  ['Model the Magma Titan in 3D', 'Modeling the Magma Titan in 3D'],
  ['Write BossController with 3 phases', 'Writing BossController with 3 phases'],
  ['Build the boss health bar and shield button', 'Building the boss health bar and shield button'],
  ['Playtest the fight', 'Playtesting the fight'],
] as const

/**
 * Takes the first wording of each pair, so the plan card lists the same six steps as the
 * checklist.
 */
const PLAN_STEPS = CHECKLIST.map(([step]) => step)

/**
 * The Titan has 1000 HP, so 65 % and 30 % are the 650 and 300 HP named in the summary. The retest
 * log agrees: phase 2 begins at 640 HP, the first value it reports below 650.
 */
const PLAN_BODY = `## Approach

1. Sculpt a basalt island with a crater, a lava pool and lava channels that run down to the sea.
2. Set a dark mood with fog, an ember glow and a warm color grade.
3. Model the Magma Titan in 3D, with horns, a glowing core and a cracked rock texture.
4. Write \`BossController\` with new phases at 65 % and 30 % health, more fireballs in each and a ground slam in the last.
5. Build \`BossHud\`, a health bar that follows the boss, with a shield button.
6. Playtest the whole fight and fix what it shows.`

export const PLAN = {
  planId: 'launch6-plan-1',
  planSummary: 'Volcano island boss arena',
  planDescription: 'A dark basalt island with a lava crater, a three-phase boss, a health bar and a shield.',
  planBody: PLAN_BODY,
  planSteps: PLAN_STEPS,
}

/**
 * The texts quote results shown elsewhere: the 18 damage in the diagnosis is in the console
 * output, the 31 seconds in the summary round the 31.4 s of the retest, and 18 % and 54 % are the
 * first and last win rates in followUp.
 */
export const TEXTS = {
  thought:
    "A whole boss arena is a big build, so I'll look around and plan first. The island comes first, then the lighting, the boss model, the fight, its health bar and a playtest.",
  approved: 'Plan approved. Three subagents start at once on the island, the Titan and the health bar.',
  subagentsDone: 'All three are done. Lighting, embers and pillars come next, then the Titan model.',
  model: "Now I'll model the Titan in 3D. A blockout comes first, then the details and the paint.",
  materials: 'Next come the materials. The arena gets basalt and lava, the Titan hot ember rock.',
  controller: 'Now the controller. It has three phases, more fireballs each time and a slam in the last.',
  diagnosis: 'The shield was up, yet the fireball did its full 18 damage. The damage function never reads `ShieldUp`.',
  remember: "The fight holds up. I'll save how it works for later chats.",
  summary:
    'Your arena is ready: a basalt island with a lava crater, ember lighting and the Magma Titan, modeled in 3D. The fight has three phases, changing at 650 and 300 HP and closing with a ground slam, with a health bar and a shield button on screen. The playtest caught a shield that did not block, and I fixed it. In the retest the Titan was beaten in 31 seconds.',
  followUpThought: "I'll check the analytics of the Titan fight.",
  followUpAnswer: 'More players win every day, from 18 % on Monday to 54 % on Sunday.',
}

/**
 * The console lines and the retest lines tell the fault and its cure: a fireball hits for 18
 * before the edit and for 0 after it.
 */
export const RESULTS = {
  reference: 'Switch phases by health threshold, telegraph every heavy attack, and give the player a way to block.',
  console: [
    '[Info] Phase 1 (Awake) at 1000 HP',
    `[Info] Fireball hit ${DEMO_PLAYER} for 18`,
    '[Info] ShieldUp = true',
  ].join('\n'),
  retest: playtestReport(12, [
    'Phase 1 (Awake) at 1000 HP',
    `Fireball hit ${DEMO_PLAYER} for 0 (blocked by shield)`,
    `Fireball hit ${DEMO_PLAYER} for 0 (blocked by shield)`,
    'Phase 2 (Enraged) at 640 HP',
    'Boss defeated in 31.4s',
  ]),
  heartIcon: 'ui/heart/plain rbxassetid://14253640198',
  shieldIcon: 'ui/shield/plain rbxassetid://14253659021',
}

export const TERRAIN_REFERENCE_URL = 'https://create.roblox.com/docs/en-us/reference/engine/classes/Terrain.md'

export const NEXT_STEPS = [
  { title: 'Add a reward chest', description: 'Drop a chest with coins when the Titan falls' },
  { title: 'Add arena music and impact sounds', description: 'Boss theme, fireball hits and a slam rumble' },
  { title: 'Give phase 3 lava geysers', description: 'Telegraphed geysers around the rim' },
  { title: 'Add a retry button', description: 'Respawn players and reset the fight' },
]
