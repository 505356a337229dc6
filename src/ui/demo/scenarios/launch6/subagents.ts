/*
 * Plays three subagents that work side by side, each through its own list of canned steps, and
 * returns when all have reported. The steps of one subagent run in order, while those of different
 * subagents overlap. Meanwhile the main flow films a fixed stretch on its own clock, independent
 * of how far the subagents are.
 */
import type { DemoHarness } from '../harness.ts'
import { film, off } from '../recorder.ts'
import { inEdit, startSubagent, tool } from '../steps.ts'
import * as code from './code.ts'
import { RESULTS, TERRAIN_REFERENCE_URL } from './content.ts'

interface Builder {
  description: string
  prompt: string
  /**
   * The order of the tuple is that of the arguments of tool after the harness, because
   * buildInParallel spreads it into the call.
   */
  steps: [tool: string, input: object, resultMs: number, preview: string][]
  /** From its last step to its report. */
  offCameraMs: number
  report: string
}

const WORKSPACE = 'Workspace: Baseplate, SpawnLocation, Terrain'

const BUILDERS: Builder[] = [
  {
    description: 'Sculpt the island, crater and lava',
    prompt: 'Build the island, crater and lava with Terrain.',
    steps: [
      ['game_tree', { path: 'Workspace' }, 520, WORKSPACE],
      ['docs_read', { url: TERRAIN_REFERENCE_URL }, 700, 'Terrain:FillCylinder(cframe, height, radius, material)'],
      ['execute_luau', inEdit('Sculpting the basalt island', code.ISLAND_CODE), 1500, 'Island sculpted'],
      ['execute_luau', inEdit('Carving the crater and filling it with lava', code.LAVA_CODE), 1600, 'Lava placed'],
      [
        'execute_luau',
        inEdit('Placing glowing cracks across the arena floor', code.CRACKS_CODE),
        1300,
        'Placed 36 lava cracks',
      ],
    ],
    offCameraMs: 52_000,
    report: 'Island, crater and lava channels are in. Crater floor at y -14, lava pool radius 70.',
  },
  {
    description: 'Block out the Magma Titan',
    prompt: 'Block out the Titan model.',
    steps: [
      ['game_tree', { path: 'Workspace' }, 420, WORKSPACE],
      [
        'execute_luau',
        inEdit('Building the torso, head and arms', code.TITAN_BLOCKOUT_CODE),
        1800,
        'Blocked out the Titan',
      ],
      [
        'execute_luau',
        inEdit('Adding glowing eyes and a magma core', code.TITAN_EYES_CODE),
        1500,
        'Eyes and core added',
      ],
      [
        'execute_luau',
        inEdit('Welding the parts and adding a Humanoid with 1000 HP', code.TITAN_RIG_CODE),
        1400,
        'Humanoid added',
      ],
    ],
    offCameraMs: 61_000,
    report: 'Magma Titan is blocked out: torso, head, two arms, eyes and core, Humanoid at 1000 HP.',
  },
  {
    description: 'Lay out the boss health bar',
    prompt: 'Build the BossHud ScreenGui.',
    steps: [
      ['find_icons', { query: 'heart' }, 640, RESULTS.heartIcon],
      [
        'execute_luau',
        inEdit('Creating the BossHud ScreenGui and health bar', code.HUD_BUILD_CODE),
        1600,
        'Boss health bar built',
      ],
      ['execute_luau', inEdit('Adding the shield button', code.SHIELD_BUTTON_CODE), 1300, 'Shield button added'],
    ],
    offCameraMs: 38_000,
    report: 'BossHud is built with a health bar and a shield button.',
  },
]

/** Three subagents build the island, the boss and the health bar at the same time. */
export async function buildInParallel(harness: DemoHarness) {
  const started = []
  for (const builder of BUILDERS) {
    // Staggers the starts: no wait before the first, then 60 ms before each of the other two.
    if (started.length > 0) await harness.sleep(60)
    started.push({ builder, subagent: startSubagent(harness, 'general-purpose', builder.description, builder.prompt) })
  }
  // Calling the async function starts a chain at once, so all three are under way before the sleep
  // below. The subagent id on each step assigns it to its subagent.
  const chains = started.map(async ({ builder, subagent }) => {
    for (const step of builder.steps) await tool(harness, ...step, 90, subagent.id)
    // For the island the results and pauses add up to 5,620 + 5 × 90 = 6,070 ms, and the report
    // comes only after this further wait.
    await off(harness, builder.offCameraMs)
    subagent.report(builder.report)
  })

  await harness.sleep(1800)
  // The camera starts 1,800 ms in, with work already visible, and stops at 9,000 ms, so the long
  // waits before the reports stay out of the film.
  film.start()
  film.mark('threeWorking')
  await harness.sleep(7200)
  film.end()
  // The next scene says that all three are done, so it must not start earlier. A failing chain
  // rejects here and stops the run.
  await Promise.all(chains)
  await harness.sleep(1500)
}
