local PlayerData = require(script.Parent.PlayerData)
local ClaimDaily = game:GetService("ReplicatedStorage").Remotes.ClaimDaily

local REWARD = 100
local COOLDOWN = 24 * 60 * 60

ClaimDaily.OnServerInvoke = function(player)
	local data = PlayerData.Get(player)
	if not data then
		return false, "Still loading"
	end
	if os.time() - data.lastDaily < COOLDOWN then
		return false, "Come back tomorrow"
	end

	data.lastDaily = os.time()
	PlayerData.Update(player, function(record)
		record.coins += REWARD
	end)
	print(`[DailyRewards] {player.Name} claimed {REWARD} (total {data.coins + REWARD})`)
	return true, REWARD
end
