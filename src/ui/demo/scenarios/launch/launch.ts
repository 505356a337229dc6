/*
 * Plays a scripted chat in which the tool inputs, their results and the assistant's texts are
 * supplied in advance and sent to the harness step by step. runLaunch scales the waits once, then
 * hands that harness through reading, building and playing. This order matters, because later
 * steps rely on what earlier ones showed. The paced helpers multiply the waits by five on top of
 * the factor of 0.5, so a step lasts 2.5 times its written length.
 */
import { checklistAt } from '../../scripts/stage.ts'
import type { DemoHarness } from '../harness.ts'
import {
  autoEditStep,
  createScriptStep,
  paced,
  pacedSleep,
  streamText,
  streamThinking,
  toolStep,
} from '../paced-steps.ts'
import { bigPause } from '../recorder.ts'
import { scaled, showChecklist } from '../steps.ts'
import {
  BUILD_HUD_CODE,
  CHECKLIST,
  DAILY_REWARDS_FIX,
  LAUNCH_CHECK_CODE,
  LAUNCH_EXISTING,
  LAUNCH_HARNESS_CLIENT,
  LAUNCH_HARNESS_SERVER,
  NEXT_STEPS,
  RESULTS,
  SCRIPTS,
  TEXTS,
} from './content.ts'

/** Factor on every wait but the long pause. */
const LAUNCH_SPEED_SCALE = 0.5

const launchChecklist = (stage: number) => checklistAt(CHECKLIST, stage)

const setLaunchChecklist = (harness: DemoHarness, stage: number) =>
  showChecklist(paced(harness), launchChecklist(stage), 200)

/** Gives a round-based game saved coins, a shop and a daily reward, and fixes the fault that playing it shows. */
export async function runLaunch(unscaled: DemoHarness, { LAUNCH_LIVE }: { LAUNCH_LIVE: boolean }) {
  // The factors multiply: the 250 ms pause below becomes 250 × 0.5 × 5 = 625 ms.
  const harness = scaled(unscaled, LAUNCH_SPEED_SCALE)
  await streamThinking(harness, TEXTS.opening)
  await pacedSleep(harness, 250)
  // bigPause announces the length it is given, then sleeps on the harness it is given. With the
  // unscaled harness both are 60,000 ms; the scaled one would announce 60,000 and wait 30,000. A
  // live run skips the pause.
  if (!LAUNCH_LIVE) await bigPause(unscaled, 60_000)

  await readPlace(harness)
  await build(harness)
  await playAndFix(harness)

  // The parts above went through stages 0 to 4, so 5 is the one after the last. The list stays up
  // during the closing text and is cleared before the suggestions appear.
  harness.emit({ type: 'checklist-set', items: launchChecklist(5) })
  await pacedSleep(harness, 200)
  await streamText(harness, TEXTS.closing)
  harness.emit({ type: 'checklist-cleared' })
  harness.emit({ type: 'suggest-next-steps', tasks: NEXT_STEPS })
}

async function readPlace(harness: DemoHarness) {
  const { manifest, grepHit, roundScript, readResult, noMatches } = LAUNCH_EXISTING
  await setLaunchChecklist(harness, 0)
  await toolStep(harness, 'project_manifest', {}, 500, manifest)
  await toolStep(harness, 'script_grep', { query: 'ROUND_DURATION' }, 450, grepHit)
  await toolStep(harness, 'script_read', { target_file: roundScript }, 600, readResult)
  await toolStep(harness, 'script_grep', { query: 'Coins' }, 400, noMatches)
  await toolStep(harness, 'mechanic_reference', { query: 'player-data-datastore' }, 450, RESULTS.reference)
  await streamText(harness, TEXTS.plan)
  await pacedSleep(harness, 300)
}

async function build(harness: DemoHarness) {
  await setLaunchChecklist(harness, 1)
  await createScriptStep(harness, SCRIPTS.playerData)
  await setLaunchChecklist(harness, 2)
  const hud = { description: 'Building the HUD, shop panel and remotes', code: BUILD_HUD_CODE }
  await toolStep(harness, 'execute_luau', hud, 900, 'HUD, shop panel and remotes built')
  await createScriptStep(harness, SCRIPTS.shop)
  await createScriptStep(harness, SCRIPTS.dailyRewards)
  await setLaunchChecklist(harness, 3)
  await createScriptStep(harness, SCRIPTS.roundTimer)
  await createScriptStep(harness, SCRIPTS.hud)
}

async function playAndFix(harness: DemoHarness) {
  await setLaunchChecklist(harness, 4)
  await toolStep(harness, 'start_stop_play', { is_start: true }, 600, 'Entered Play mode', 450)
  const button = { instance_path: 'PlayerGui.HUD.DailyButton' }
  // The repeated click is the test itself: the check that follows reads the coins after two
  // claims, and its result of 200 leads to the finding and the edit.
  await toolStep(harness, 'click_gui', button, 450, RESULTS.click)
  await toolStep(harness, 'click_gui', button, 450, RESULTS.click)
  const check = {
    description: 'Reading coins after two daily claims',
    code: LAUNCH_CHECK_CODE,
    datamodel_type: 'Client',
  }
  await toolStep(harness, 'execute_luau', check, 500, 'Coins: 200')
  await toolStep(harness, 'get_console_output', {}, 400, RESULTS.console)
  await toolStep(harness, 'start_stop_play', { is_start: false }, 450, 'Exited Play mode', 400)

  await streamText(harness, TEXTS.finding)
  await pacedSleep(harness, 300)
  await autoEditStep(harness, DAILY_REWARDS_FIX)
  const playtest = { timeout_seconds: 20, server_code: LAUNCH_HARNESS_SERVER, client_code: LAUNCH_HARNESS_CLIENT }
  await toolStep(harness, 'playtest', playtest, 1600, RESULTS.playtest, 500)
}
