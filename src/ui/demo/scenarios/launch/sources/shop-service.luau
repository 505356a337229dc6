local PlayerData = require(script.Parent.PlayerData)
local BuyItem = game:GetService("ReplicatedStorage").Remotes.BuyItem

local PRICES = {
	RapidBlaster = 250,
	NeonTrail = 150,
	SpeedBoots = 400,
}

BuyItem.OnServerInvoke = function(player, itemName)
	local price = PRICES[itemName]
	if not price then
		return false, "Unknown item"
	end

	local data = PlayerData.Get(player)
	if not data then
		return false, "Still loading"
	elseif data.owned[itemName] then
		return false, "Already owned"
	elseif data.coins < price then
		return false, "Not enough coins"
	end

	PlayerData.Update(player, function(record)
		record.coins -= price
		record.owned[itemName] = true
	end)
	return true
end
