/*
 * Plays a chat that builds a small ore tycoon: it looks at the place, builds the parts, adds three
 * scripts, tests them in Play mode and sums up. The steps are awaited one by one, so the chat
 * shows them in this order. Results are fixed texts, and the sources come from the content module,
 * which shares the dropper with the review scenario.
 */
import type { DemoHarness } from '../harness.ts'
import { createScriptStep, pacedSleep, streamText, streamThinking, toolStep } from '../paced-steps.ts'
import { bigPause } from '../recorder.ts'
import { CASH_UI, DROPPER_PATH, ORE_COLLECTOR, ORE_DROPPER, TYCOON_BUILD_CODE } from './content.ts'

const THOUGHT =
  "I'll check the place first, then build the dropper, the collector and a cash UI with an upgrade button."
/**
 * Lists no dropper, which fits the search that finds no matches.
 */
const MANIFEST = 'ServerScriptService: 2 scripts · ReplicatedStorage: 3 modules · StarterGui: empty'
/**
 * At 5 cash for an ore, a total of 15 stands for three collected ores. The summary repeats both
 * numbers, and its 2 seconds are the interval in the dropper's source.
 */
const CONSOLE = [
  '[Info] [OreDropper] Ore spawned',
  '[Info] [OreCollector] +5 cash, total 15',
  '[Info] [CashUI] Updated to $15',
].join('\n')
const SUMMARY =
  'Your tycoon is running. The dropper releases one ore every 2 seconds, and the collector pays $5 for each ore that reaches it. A live counter shows the cash, with an Upgrade button already wired to `RequestUpgrade`. I tested it in Play mode and watched the cash rise from $0 to $15.'

/** Builds a small tycoon in an empty place. */
export async function runTycoon(harness: DemoHarness) {
  await streamThinking(harness, THOUGHT)
  await pacedSleep(harness, 250)
  // The long pause comes after the thought and before the first tool call, as in the repair
  // scenarios.
  await bigPause(harness, 40_000)
  await toolStep(harness, 'project_manifest', {}, 500, MANIFEST)
  await toolStep(harness, 'script_search', { keywords: 'dropper' }, 450, 'No matches in scripts.')

  // Runs before the scripts are created, because the cash script is placed under the CashUI that
  // this step reports as built.
  const build = { description: 'Building the tycoon parts, remotes and cash UI', code: TYCOON_BUILD_CODE }
  await toolStep(harness, 'execute_luau', build, 950, 'Tycoon parts and cash UI built')
  await createScriptStep(harness, { targetFile: DROPPER_PATH, className: 'Script', source: ORE_DROPPER })
  await createScriptStep(harness, {
    targetFile: 'game.ServerScriptService.OreCollector',
    className: 'Script',
    source: ORE_COLLECTOR,
  })
  await createScriptStep(harness, {
    targetFile: 'game.StarterGui.CashUI.CashUI',
    className: 'LocalScript',
    source: CASH_UI,
  })

  // The picture and the console are taken between entering and leaving Play mode, so they show the
  // running game.
  await toolStep(harness, 'start_stop_play', { is_start: true }, 550, 'Entered Play mode', 450)
  await toolStep(harness, 'screen_capture', {}, 500, 'Captured 1 viewport image')
  await toolStep(harness, 'get_console_output', {}, 400, CONSOLE)
  await toolStep(harness, 'start_stop_play', { is_start: false }, 450, 'Exited Play mode', 400)
  await streamText(harness, SUMMARY)
  // Sent last, after the summary. The first suggestion leads on to the dropper's fixed interval,
  // which the review scenario replaces.
  harness.emit({
    type: 'suggest-next-steps',
    tasks: [
      { title: 'Make Upgrade speed up the dropper', description: 'Spend cash to shorten the time between two ores.' },
      { title: 'Keep cash per player', description: 'Give every player a total of their own with leaderstats.' },
    ],
  })
}
