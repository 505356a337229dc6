-- Sells what the shop offers.

local ReplicatedStorage = game:GetService("ReplicatedStorage")

local shopItems = require(ReplicatedStorage.ShopItems)

ReplicatedStorage.BuyItem.OnServerInvoke = function(player, itemName)
	local item = shopItems[itemName]
	local coins = player.leaderstats.Coins
	if not item or coins.Value < item.price then
		return false
	end
	coins.Value -= item.price
	player:SetAttribute(itemName, (player:GetAttribute(itemName) or 0) + 1)
	return true
end
