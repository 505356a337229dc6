/*
 * Plays a scripted chat in which a boss arena is planned, approved, built and playtested. The
 * stages run strictly in sequence on one harness, and each moves the checklist on before its work.
 * Three stretches are announced as cuts, and the waits after each announcement are reckoned to
 * fill the announced length. Changing a duration inside such a stretch therefore means checking
 * the sum again.
 */
import { STUDIO_TOOL_NAMES } from '../../../../shared/tool-names.ts'
import { checklistAt } from '../../scripts/stage.ts'
import type { DemoHarness } from '../harness.ts'
import { announceCut } from '../recorder.ts'
import { creationOf } from '../sources.ts'
import {
  applyChange,
  inEdit,
  reviewChange,
  reviewPlan,
  showChecklist,
  startTool,
  stream,
  thoughtDeltas,
  tool,
} from '../steps.ts'
import {
  BOSS_SOURCE,
  CHECKLIST,
  GOLEM_CODE,
  HUD_BUILD_CODE,
  HUD_SOURCE,
  LIGHTING_CODE,
  PLAN,
  PLAYTEST_CLIENT,
  PLAYTEST_RESULT,
  PLAYTEST_SERVER,
  TERRAIN_CODE,
  TEXTS,
} from './content.ts'

/** The lengths in ms of the three stretches that the film leaves out. */
const CUTS = { afterSend: 38_000, afterTerrain: 118_000, afterBuild: 80_000 }
/** The page stands still this long before a cut and before the summary. */
const HOLD_MS = 600
/**
 * The time between the first sign of the plan call and the end of the first cut.
 */
const PLAN_WRITING_MS = 4000

/**
 * The step is an index into CHECKLIST, from 0 to 5. The value 6, one past the end, is used once
 * the playtest is over.
 */
const checklist = (step: number) => checklistAt(CHECKLIST, step)
const setChecklist = (harness: DemoHarness, step: number) => showChecklist(harness, checklist(step), 200)

/** Plans and builds a boss arena. The waits around each cut are timed so that the film can leave it out. */
export async function runArena(harness: DemoHarness) {
  // Without an approved plan the scenario ends here, before the checklist is shown or anything is
  // built.
  if (!(await plan(harness))) return
  await harness.sleep(500)
  await stream(harness, TEXTS.approval, 60)
  await harness.sleep(300)

  await buildIsland(harness)
  await buildBoss(harness)
  await playtest(harness)

  await harness.sleep(500)
  harness.emit({ type: 'checklist-set', items: checklist(6) })
  await harness.sleep(HOLD_MS)
  await stream(harness, TEXTS.summary, 60)
  harness.emit({ type: 'checklist-cleared' })
}

/**
 * Resolves to the user's answer to the plan. The tool id is drawn once at the start, because the
 * event that opens the call and the review that follows must name the same call.
 */
async function plan(harness: DemoHarness) {
  const { emit, sleep } = harness
  const toolUseId = harness.nextToolUseId()
  await sleep(1100)
  emit({ type: 'thinking-start' })
  await sleep(HOLD_MS)
  announceCut(CUTS.afterSend)
  // The start of the cut. The time spent on the thought depends on how many pieces it is split
  // into, so it is measured rather than added up.
  const cutAt = Date.now()

  for (const text of thoughtDeltas(TEXTS.thinking)) {
    emit({ type: 'thinking-delta', text })
    await sleep(260)
  }
  emit({ type: 'thinking', text: TEXTS.thinking, durationMs: Date.now() - cutAt + 500 })
  harness.setPlanMode(true)

  // Fills what is left of the cut up to the last 4 seconds. If the thought took 6,000 ms, this
  // waits 38,000 - 6,000 - 4,000 = 28,000 ms.
  await sleep(CUTS.afterSend - (Date.now() - cutAt) - PLAN_WRITING_MS)
  emit({ type: 'tool-input-start', name: STUDIO_TOOL_NAMES.proposePlan, toolUseId })
  // The first 4 seconds finish the cut. The other 1,700 ms fall after it, so the film still shows
  // the plan being written before the review opens.
  await sleep(PLAN_WRITING_MS + HOLD_MS + 1100)
  return reviewPlan(harness, PLAN, toolUseId)
}

/**
 * The terrain call starts before the cut and finishes inside it, so the film shows it running and
 * then already done.
 */
async function buildIsland(harness: DemoHarness) {
  const { sleep } = harness
  await setChecklist(harness, 0)
  await tool(harness, 'search_game_tree', { datamodel_type: 'Edit' }, 650, TEXTS.tree)
  const terrain = inEdit('Sculpting the island and crater with Terrain', TERRAIN_CODE)
  // Starts the call without waiting for a result. The returned function delivers that result
  // later, which leaves room to announce the cut in between.
  const finishTerrain = startTool(harness, 'execute_luau', terrain)
  await sleep(HOLD_MS + 500)
  announceCut(CUTS.afterTerrain)

  await sleep(9000)
  finishTerrain('Island and crater sculpted')
  await sleep(500)
  await setChecklist(harness, 1)
  await tool(
    harness,
    'execute_luau',
    inEdit('Setting dark fog and ember lighting', LIGHTING_CODE),
    7000,
    'Lighting set',
  )
  // The rest of the cut: without the terrain, one checklist step, the lighting and the last wait below.
  await sleep(CUTS.afterTerrain - 9500 - 200 - 7250 - (2000 + HOLD_MS))
  await setChecklist(harness, 2)
  await sleep(2000 + HOLD_MS)
}

/**
 * Starts with the golem, whose checklist step was already set at the end of buildIsland. The
 * controller goes through a review, while the HUD script is applied directly.
 */
async function buildBoss(harness: DemoHarness) {
  const golem = inEdit('Building the Magma Golem and the Arena model', GOLEM_CODE)
  await tool(harness, 'execute_luau', golem, 1300, 'Built Workspace.Arena 412 parts', 350)

  await setChecklist(harness, 3)
  const controller = creationOf({
    targetFile: 'game.ServerScriptService.BossController',
    className: 'Script',
    source: BOSS_SOURCE,
  })
  await reviewChange(harness, controller, { resultMs: 700 })
  await harness.sleep(300)

  await setChecklist(harness, 4)
  const hud = creationOf({
    targetFile: 'game.StarterGui.BossHud.HudClient',
    className: 'LocalScript',
    source: HUD_SOURCE,
  })
  await applyChange(harness, hud, 850, 300)
  const healthBar = inEdit('Building the boss health bar ScreenGui', HUD_BUILD_CODE)
  await tool(harness, 'execute_luau', healthBar, 1000, 'Boss health bar built', 300)
}

/**
 * The call stays open through the whole cut, and its report arrives as the last wait ends.
 */
async function playtest(harness: DemoHarness) {
  await setChecklist(harness, 5)
  const input = { timeout_seconds: 90, server_code: PLAYTEST_SERVER, client_code: PLAYTEST_CLIENT }
  const finish = startTool(harness, 'playtest', input)
  await harness.sleep(HOLD_MS + 700)
  announceCut(CUTS.afterBuild)
  await harness.sleep(CUTS.afterBuild)
  finish(PLAYTEST_RESULT)
}
