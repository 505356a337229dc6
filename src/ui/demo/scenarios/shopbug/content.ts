/*
 * Holds what the shop demonstration shows: Luau sources read from files, the edits that repair the
 * shop, the playtest report and the spoken texts. The repaired source is computed from the
 * original and the edits when the module loads, so those cannot drift apart. The line counts, the
 * report and the closing text are written by hand and must be kept in step with them.
 */
import { playtestReport, sourceReader, type TextEdit, withEdits } from '../sources.ts'

/**
 * Eager loading gives plain strings at once, which the constants below need. A missing file throws
 * while this module loads.
 */
const read = sourceReader(import.meta.glob<string>('./sources/*', { query: '?raw', import: 'default', eager: true }))

export const CONFIG_SOURCE = read('config.luau')
export const SHOP_BEFORE = read('shop-service.luau')
export const PLAYTEST_CLIENT = read('playtest-client.luau')

const TEMPLATES = 'local templates = ServerStorage.Items'
const SUCCESS = '\treturn true\nend'
const JOINED = '\tprint(`[Shop] {player.Name} joined`)\nend)'

/**
 * Applied in order, each to the result of the one before. Every `old_string` must occur exactly
 * once at its turn, tabs included. An insertion repeats its anchor at the start of `new_string`,
 * since the anchor itself is replaced.
 */
export const SHOP_EDITS: TextEdit[] = [
  {
    old_string: TEMPLATES,
    new_string: `${TEMPLATES}

-- Players with a purchase in flight. The ownership check yields,
-- so further requests can arrive before the first one is paid.
local purchasing = {}`,
  },
  {
    old_string: `BuyItem.OnServerInvoke = function(player, itemName)
	local item = Config.Items[itemName]
	if not item then
		return false, "Unknown item"
	end

	local coins = player.leaderstats.Coins`,
    new_string: `local function purchase(player, itemName, item)
	local coins = player.leaderstats.Coins`,
  },
  {
    old_string: `	grantItem(player, itemName)
	coins.Value -= item.Price`,
    new_string: `	-- The balance may have changed during the yield.
	if coins.Value < item.Price then
		return false, "Not enough coins"
	end

	coins.Value -= item.Price
	grantItem(player, itemName)`,
  },
  { old_string: SUCCESS, new_string: `${SUCCESS}\n\n${read('buy-handler.luau')}` },
  {
    old_string: JOINED,
    new_string: `${JOINED}

Players.PlayerRemoving:Connect(function(player)
	purchasing[player] = nil
end)`,
  },
]

export const SHOP_AFTER = withEdits(SHOP_BEFORE, SHOP_EDITS)
/**
 * Must equal a line diff of the two sources. Of the 7 removed lines, 6 come from the second edit
 * and 1 from the swap in the third.
 */
export const SHOP_ADDED = 34
export const SHOP_REMOVED = 7

/**
 * The 7 seconds match the 7000 ms that the playtest call takes.
 */
export const PLAYTEST_RESULT = playtestReport(7, [
  'Request 1: true',
  ...[2, 3, 4, 5].map((request) => `Request ${request}: false (Purchase in progress)`),
  'Coins left: 0',
  'Swords: 1',
])

/**
 * Length sets the pace: the 28 words of `opening`, two per 55 ms chunk, stream for 770 ms.
 */
export const TEXTS = {
  opening:
    "Rapid purchases getting past the balance check point to a yield between checking the coins and taking them. I'll find the BuyItem handler and read it through first.",
  diagnosis:
    "It's a race. `ShopService` checks the balance, waits 0.15 s for the ownership lookup, and only then takes the coins. Every request that arrives during that wait still sees the old balance, so `Coins` drops below zero. The fix has three parts: allow one purchase at a time per player, check the balance again after the wait, and take the coins before granting the item.",
  closing:
    '`ShopService` now handles one purchase at a time per player, checks the balance again after the lookup, and takes the coins before granting the item. In the playtest, five rapid requests from a player with 100 coins left **0 coins and one Sword**.',
}
