-- The formulas of the economy. Every earned coin goes through addCoins.

local BASE_COST = 10000
local COST_GROWTH = 1.6
local BONUS_PER_REBIRTH = 0.5

local Economy = {}

-- The Coins and Rebirths values; nil until the player's data has loaded.
function Economy.getStats(player: Player): (IntValue?, IntValue?)
	local leaderstats = player:FindFirstChild("leaderstats")
	if not leaderstats then
		return nil, nil
	end
	return leaderstats:FindFirstChild("Coins") :: IntValue?, leaderstats:FindFirstChild("Rebirths") :: IntValue?
end

function Economy.multiplier(rebirths: number): number
	return 1 + BONUS_PER_REBIRTH * rebirths
end

function Economy.rebirthCost(rebirths: number): number
	return math.floor(BASE_COST * COST_GROWTH ^ rebirths)
end

function Economy.addCoins(player: Player, amount: number)
	local coins, rebirths = Economy.getStats(player)
	if coins and rebirths then
		coins.Value += math.floor(amount * Economy.multiplier(rebirths.Value))
	end
end

return Economy
