/*
 * Holds what the launch scenario shows: the scripts it adds, one fix, the checklist, the chat
 * texts and the tool results. Sources are read from the folder beside this module, and the rest is
 * written here. The texts tell one story, in which a daily reward pays twice, is fixed and then
 * passes the playtest, so names and amounts have to agree across the constants.
 */
import { type NewScript, playtestReport, type ScriptChange, sourceReader } from '../sources.ts'

/**
 * The glob stands here and not in a shared helper, because its pattern is relative to the module
 * that contains it and must be a literal for Vite.
 */
const read = sourceReader(import.meta.glob<string>('./sources/*', { query: '?raw', import: 'default', eager: true }))

const PLAYER_DATA_SOURCE = read('player-data.luau')
const SHOP_SERVICE_SOURCE = read('shop-service.luau')
const DAILY_REWARDS_SOURCE = read('daily-rewards.luau')
const ROUND_TIMER_SOURCE = read('round-timer.luau')
const HUD_CLIENT_SOURCE = read('hud-client.luau')
export const BUILD_HUD_CODE = read('build-hud.luau')
/**
 * Short enough to be written inline. It prints the coin total of the local player, so it needs a
 * client.
 */
export const LAUNCH_CHECK_CODE = 'print("Coins:", game:GetService("Players").LocalPlayer.leaderstats.Coins.Value)'
export const LAUNCH_HARNESS_SERVER = read('harness-server.luau')
export const LAUNCH_HARNESS_CLIENT = read('harness-client.luau')

/**
 * Using satisfies checks each entry against NewScript but keeps the exact keys, so
 * SCRIPTS.dailyRewards is known to exist and a misspelt key is a type error.
 */
export const SCRIPTS = {
  playerData: {
    targetFile: 'game.ServerScriptService.PlayerData',
    className: 'ModuleScript',
    source: PLAYER_DATA_SOURCE,
  },
  shop: { targetFile: 'game.ServerScriptService.ShopService', className: 'Script', source: SHOP_SERVICE_SOURCE },
  dailyRewards: {
    targetFile: 'game.ServerScriptService.DailyRewards',
    className: 'Script',
    source: DAILY_REWARDS_SOURCE,
  },
  roundTimer: { targetFile: 'game.ServerScriptService.RoundTimer', className: 'Script', source: ROUND_TIMER_SOURCE },
  hud: { targetFile: 'game.StarterGui.HUD.HudClient', className: 'LocalScript', source: HUD_CLIENT_SOURCE },
} satisfies Record<string, NewScript>

/**
 * Moves the claim time into the update callback, where it is set on the record itself together
 * with the coins. Before, it was set on data, which TEXTS.finding calls a copy, so no cooldown
 * began. The three-line strings overlap in two lines, which is why the counts are one added and
 * one removed.
 */
export const DAILY_REWARDS_FIX: ScriptChange = {
  targetFile: SCRIPTS.dailyRewards.targetFile,
  edits: [
    {
      old_string:
        '\tdata.lastDaily = os.time()\n\tPlayerData.Update(player, function(record)\n\t\trecord.coins += REWARD',
      new_string:
        '\tPlayerData.Update(player, function(record)\n\t\trecord.lastDaily = os.time()\n\t\trecord.coins += REWARD',
    },
  ],
  added: 1,
  removed: 1,
}

/**
 * Pairs of a task and its wording while in progress, in the order in which the work is done.
 */
export const CHECKLIST = [
  ['Read the existing round and UI scripts', 'Reading the existing round and UI scripts'],
  ['Add player data with DataStore saving', 'Adding player data with DataStore saving'],
  ['Build the shop and daily rewards', 'Building the shop and daily rewards'],
  ['Add the round timer HUD', 'Adding the round timer HUD'],
  ['Playtest every feature', 'Playtesting every feature'],
] as const

/** The place as the reading steps report it. */
export const LAUNCH_EXISTING = {
  manifest:
    'Workspace: Map, SpawnLocations · ServerScriptService: 6 scripts · ReplicatedStorage: 14 modules · StarterGui: 4 ScreenGuis · StarterPlayerScripts: 3 scripts',
  grepHit: 'ServerScriptService/Gameplay/RoundManager:41: local roundLength = Config.ROUND_DURATION',
  roundScript: 'game.ServerScriptService.Gameplay.RoundManager',
  readResult: 'Read 118 lines.',
  noMatches: 'No matches in scripts.',
}

/**
 * The finding belongs between the two reward results: it explains the double claim in
 * RESULTS.console, and the closing text refers to the playtest after the fix. The "6 checks" of
 * the closing text are the six PASS lines in RESULTS.playtest, so adding or removing one changes
 * that number too.
 */
export const TEXTS = {
  opening:
    "This game already has rounds, so I should study how they work before I add anything. Then I'll layer the new economy on top of them and leave the core gameplay unchanged.",
  plan: "The place has no currency yet. I'll add four pieces: saved player data, a shop with server-checked prices, a daily reward, and a HUD with the round countdown.",
  finding:
    'The daily reward paid out twice. The claim time is written to a copy of the record, so no cooldown starts. Fixing that now.',
  closing:
    'Your game is ready to launch: coins save between sessions, the shop checks prices on the server, the daily reward pays once per 24 hours, and each round pays 25 coins. The playtest exposed a double payout of the daily reward, which I fixed. All 6 checks now pass.',
}

/**
 * The console shows the fault, with two claims of 100 that reach 100 and then 200. The playtest
 * shows the state after the fix, where the second claim is rejected and the claim time is saved.
 * The two LINT lines are remarks on the place and do not count as checks.
 */
export const RESULTS = {
  reference:
    'Player data with DataStore · Approach, Setup, Pitfalls (cache each player in memory; save on leave and on close)',
  click:
    '[clickGui] OK clicked Players.Player1.PlayerGui.HUD.DailyButton at (110, 134)\n\nplay_input instance_path click missed or unavailable; used Client VirtualInput at GuiButton AbsolutePosition center + GuiInset instead.',
  console: [100, 200].map((total) => `[Info] [DailyRewards] Player1 claimed 100 (total ${total})`).join('\n'),
  playtest: playtestReport(
    9,
    [
      'PASS daily reward grants 100',
      'PASS second claim rejected',
      'PASS shop rejects when short on coins',
      'PASS shop buys an affordable item',
      'PASS round timer ticks',
      'PASS claim time saved to player data',
      '[LINT] LIGHTS: 6 enabled, max brightness 2.0, 0 at 8+; Lighting.Ambient=0.27, 0.27, 0.27 Brightness=2.00 ClockTime=14.0',
      '[LINT] checked 412 parts: no overlap, floating or below-floor parts found',
    ],
    ' —',
  ),
}

/**
 * Both ideas extend what this scenario adds, the shop and the coins.
 */
export const NEXT_STEPS = [
  { title: 'Show owned items in the shop', description: 'Grey out what the player already bought.' },
  { title: 'Add a coin leaderboard', description: 'Top 10 players by coins, saved globally.' },
]
