/*
 * Plays the repair of a shop script from first thought to playtest. It searches, reads two
 * scripts, explains the cause, then puts the edit up for review; only an approved edit leads on to
 * the playtest and the closing text. Everything goes through the harness, which sends the events
 * and scales the waits.
 */
import type { DemoHarness } from '../harness.ts'
import { countLines } from '../sources.ts'
import { reviewChange, stream, streamBlock, tool } from '../steps.ts'
import {
  CONFIG_SOURCE,
  PLAYTEST_CLIENT,
  PLAYTEST_RESULT,
  SHOP_ADDED,
  SHOP_AFTER,
  SHOP_BEFORE,
  SHOP_EDITS,
  SHOP_REMOVED,
  TEXTS,
} from './content.ts'

const SHOP_PATH = 'game.ServerScriptService.ShopService'
/**
 * Both the text searched for and the text shown in the hit, so the two agree.
 */
const REMOTE = 'ReplicatedStorage.Remotes.BuyItem'

/** Counted from 1; 0 when no line contains the needle. */
const lineOf = (source: string, needle: string) => source.split('\n').findIndex((line) => line.includes(needle)) + 1

/**
 * The first line number follows the source file. The 14 is fixed, so nothing adjusts it.
 */
const GREP_HITS = [
  `ServerScriptService/ShopService:${lineOf(SHOP_BEFORE, REMOTE)}: local BuyItem = ${REMOTE}`,
  'StarterPlayer/StarterPlayerScripts/ShopClient:14: local bought, reason = BuyItem:InvokeServer(button.Name)',
].join('\n')

/** Closes a race in a shop's purchase handler, and proves it with five purchases at once. */
export async function runShopbug(harness: DemoHarness) {
  const readScript = (path: string, source: string, resultMs: number, pauseAfterMs: number) =>
    tool(harness, 'script_read', { target_file: path }, resultMs, `Read ${countLines(source)} lines.`, pauseAfterMs)

  await harness.sleep(1300)
  await streamBlock(harness, 'thinking', TEXTS.opening, 55, 2)
  await harness.sleep(300)
  await tool(harness, 'script_grep', { query: 'BuyItem' }, 420, GREP_HITS)
  await readScript(SHOP_PATH, SHOP_BEFORE, 540, 200)
  await readScript('game.ReplicatedStorage.Config', CONFIG_SOURCE, 380, 900)
  await stream(harness, TEXTS.diagnosis, 60)
  await harness.sleep(600)

  const change = {
    targetFile: SHOP_PATH,
    edits: SHOP_EDITS,
    oldSource: SHOP_BEFORE,
    newSource: SHOP_AFTER,
    added: SHOP_ADDED,
    removed: SHOP_REMOVED,
  }
  // On a rejection `reviewChange` has already sent the failed result, so there is nothing left to
  // send here.
  if (!(await reviewChange(harness, change, { resultMs: 700 }))) return

  await harness.sleep(900)
  await tool(harness, 'playtest', { timeout_seconds: 20, client_code: PLAYTEST_CLIENT }, 7000, PLAYTEST_RESULT, 600)
  await stream(harness, TEXTS.closing, 60)
}
