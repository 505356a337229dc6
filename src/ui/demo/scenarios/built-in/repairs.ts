/*
 * Plays two scripted repairs that share one course: think, search, read, explain, edit, then
 * confirm in Play mode. They differ in the edit, which is applied directly in one and goes through
 * a review in the other. The tool results are fixed texts, so the numbers in the results, the
 * console lines and the summaries must be kept in agreement by hand.
 */
import type { DemoHarness } from '../harness.ts'
import { autoEditStep, pacedSleep, reviewedEditStep, streamText, streamThinking, toolStep } from '../paced-steps.ts'
import { bigPause } from '../recorder.ts'
import { DROP_RATE_CHECK, DROPPER_CHANGE, DROPPER_PATH, PRICE_TYPE_CHECK, PURCHASE_CHECK } from './content.ts'

const SHOP_PATH = 'game.ServerScriptService.ShopHandler'

/**
 * Ends with a long pause of 40,000, which separates the thought from the first tool call.
 */
async function think(harness: DemoHarness, thought: string) {
  await streamThinking(harness, thought)
  await pacedSleep(harness, 400)
  await bigPause(harness, 40_000)
}

/**
 * The description and code form the input of the check, the output and console line are its
 * results, and the summary closes the chat.
 */
interface Confirmation {
  description: string
  code: string
  output: string
  consoleLine: string
  summary: string
}

/**
 * The rest pattern leaves just the description and code in check, so it can be passed as the tool
 * input without the texts that belong to the results.
 */
async function confirmInPlay(harness: DemoHarness, { output, consoleLine, summary, ...check }: Confirmation) {
  await toolStep(harness, 'start_stop_play', { is_start: true }, 600, 'Entered Play mode', 550)
  await toolStep(harness, 'execute_luau', check, 800, output)
  await toolStep(harness, 'get_console_output', {}, 500, consoleLine)
  // Play mode is left before the summary, so the chat does not end with the game still running.
  await toolStep(harness, 'start_stop_play', { is_start: false }, 550, 'Exited Play mode', 500)
  await streamText(harness, summary)
  await pacedSleep(harness, 600)
}

/** Finds a fault in a shop and fixes it without a review. */
export async function runFix(harness: DemoHarness) {
  await think(harness, 'I should find where the shop checks whether a player can afford an item.')
  const hit = 'ServerScriptService/ShopHandler:18: return false, "Not enough cash"'
  await toolStep(harness, 'script_grep', { query: 'enough cash' }, 500, hit)
  await toolStep(harness, 'script_read', { target_file: SHOP_PATH }, 650, 'Read 26 lines.')
  const typeCheck = { description: "Checking the type of an item's Price attribute", code: PRICE_TYPE_CHECK }
  await toolStep(harness, 'execute_luau', typeCheck, 750, 'string')
  await streamText(
    harness,
    'Found it. The `Price` attribute is stored as text, so comparing it with the player\'s cash, which is a number, fails every time and the shop always answers "Not enough cash". I\'ll convert the price with `tonumber` before it is compared.',
  )
  await pacedSleep(harness, 450)
  // Just the price side changes, since the cash is already a number. One line is replaced, hence
  // one added and one removed.
  const edit = {
    old_string: 'return cash.Value >= item:GetAttribute("Price")',
    new_string: 'return cash.Value >= tonumber(item:GetAttribute("Price"))',
  }
  await autoEditStep(harness, { targetFile: SHOP_PATH, edits: [edit], added: 1, removed: 1 }, 950)
  await confirmInPlay(harness, {
    description: 'Simulating a purchase to confirm the fix',
    code: PURCHASE_CHECK,
    output: 'Cash after purchase: 250',
    consoleLine: '[Info] [ShopHandler] Purchase succeeded',
    summary:
      'The shop works again. Prices were stored as text, so the cash check could never pass. `ShopHandler` now converts them with `tonumber`. I bought an item in Play mode: the purchase succeeded and left 250 cash.',
  })
}

/** Finds a fault in the dropper and fixes it with an edit that waits for the user's review. */
export async function runReview(harness: DemoHarness) {
  await think(harness, "I'll check how the upgrade changes the drop speed and where the dropper reads its interval.")
  const hit = 'ServerScriptService/UpgradeHandler:9: ReplicatedStorage.DropRate.Value -= 0.2'
  await toolStep(harness, 'script_grep', { query: 'DropRate' }, 500, hit)
  // The path comes from the same constant as the target of the change, so the script that is read
  // is the one that is edited.
  await toolStep(harness, 'script_read', { target_file: DROPPER_PATH }, 650, 'Read 11 lines.')
  await streamText(
    harness,
    'The dropper waits a fixed 2 seconds and never reads `DropRate`, so each upgrade changes a value that nobody uses. Here is the fix.',
  )
  await pacedSleep(harness, 450)
  await reviewedEditStep(harness, DROPPER_CHANGE)
  await confirmInPlay(harness, {
    description: 'Simulating an upgrade purchase to confirm faster drops',
    code: DROP_RATE_CHECK,
    output: 'Drop rate before: 2\nDrop rate after: 1.8',
    consoleLine: '[Info] [OreDropper] Ore spawned (interval 1.8s)',
    summary:
      '`OreDropper` now reads `DropRate` before every drop, so upgrades take effect at once. I bought one upgrade in Play mode, and the time between two ores fell from 2 seconds to 1.8 seconds.',
  })
}
