/*
 * Plays a chat that hands two searches of a shop to two subagents and joins their findings. Both
 * are started first, then their tool calls run at the same time, tied to their subagent by its id.
 * The reports are delivered one after the other once both searches are done, and the conclusion
 * combines them.
 */
import type { DemoHarness } from '../harness.ts'
import { streamText } from '../paced-steps.ts'
import { startSubagent, tool } from '../steps.ts'

/**
 * The two remotes must match the folder listing that mapRemotes returns.
 */
const REMOTES_REPORT = `**Shop remotes** under \`ReplicatedStorage.ShopRemotes\`

- \`BuyItem\` is fired by \`ShopClient\` and handled in \`ShopServer\`.
- \`Refresh\` is fired by \`ShopServer\` and handled in \`ShopClient\`.`

const CHECKS_REPORT = `**Cash checks**

- \`ShopServer\` line 42 refuses a purchase when the cash is below the price.
- \`UpgradeServer\` line 17 checks the cash again, against a stale cached value.`

const CONCLUSION =
  'The shop uses two remotes, `BuyItem` and `Refresh`, and `ShopServer` tests the cash on line 42. `UpgradeServer` then checks it again against a stale value, which is probably what causes the false "Not enough cash".'

/**
 * The parent id goes with each call, which assigns it to the subagent instead of the main chat.
 * The numbers passed here add up to 5,600, against 5,200 for the other search, so this one is
 * meant to end last.
 */
async function mapRemotes(harness: DemoHarness, parent: string) {
  await tool(harness, 'script_grep', { query: 'FireServer' }, 1500, '3 matches in 2 scripts', 600, parent)
  const client = { target_file: 'game.StarterPlayer.StarterPlayerScripts.ShopClient' }
  const firstLine = '     1→local remotes = game:GetService("ReplicatedStorage").ShopRemotes'
  await tool(harness, 'script_read', client, 1800, firstLine, 500, parent)
  const folder = 'Folder: BuyItem (RemoteFunction), Refresh (RemoteEvent)'
  await tool(harness, 'read_instance', { path: 'game.ReplicatedStorage.ShopRemotes' }, 1200, folder, 0, parent)
}

async function findCashChecks(harness: DemoHarness, parent: string) {
  // Delays the first call, so that the two subagents do not begin in step.
  await harness.sleep(900)
  await tool(harness, 'script_search', { keywords: 'Cash' }, 1600, '4 scripts mention Cash', 700, parent)
  const firstLine = '     1→local Players = game:GetService("Players")'
  await tool(harness, 'script_read', { target_file: 'game.ServerScriptService.ShopServer' }, 2000, firstLine, 0, parent)
}

/** Two subagents explore a shop side by side. */
export async function runSubagents(harness: DemoHarness) {
  await streamText(harness, "I'll split this in two and explore both sides in parallel.")
  // Gives back the id that the tool calls need as their parent and the function that later
  // delivers the report.
  const remotes = startSubagent(
    harness,
    'explore',
    'map the shop remotes',
    'Find every RemoteEvent and RemoteFunction that the shop UI uses. Report the path of each, who fires it and who handles it.',
  )
  const checks = startSubagent(
    harness,
    'explore',
    'find the cash checks',
    'Find where the server checks that a player has enough cash before a purchase. Report each check with its script and line.',
  )
  await harness.sleep(1200)
  // Waits for both searches, so neither report can appear while the other subagent still has calls
  // running. An error in either one ends the scenario before the reports.
  await Promise.all([mapRemotes(harness, remotes.id), findCashChecks(harness, checks.id)])
  await harness.sleep(600)
  // The cash checks report first, although they were started second. The longer wait after it
  // leaves time to read before the next report arrives.
  checks.report(CHECKS_REPORT)
  await harness.sleep(1500)
  remotes.report(REMOTES_REPORT)
  await harness.sleep(600)
  await streamText(harness, CONCLUSION)
}
