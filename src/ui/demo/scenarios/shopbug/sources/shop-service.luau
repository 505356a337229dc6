local Players = game:GetService("Players")
local ReplicatedStorage = game:GetService("ReplicatedStorage")
local ServerStorage = game:GetService("ServerStorage")

local Config = require(ReplicatedStorage.Config)

local BuyItem = ReplicatedStorage.Remotes.BuyItem
local templates = ServerStorage.Items

local function countOwned(player, itemName)
	local count = 0
	for _, tool in player.Backpack:GetChildren() do
		if tool.Name == itemName then
			count += 1
		end
	end
	return count
end

local function canOwnMore(player, itemName, item)
	local owned = countOwned(player, itemName)
	task.wait(0.15) -- looks up the saved inventory
	return owned < item.MaxOwned
end

local function grantItem(player, itemName)
	local tool = templates[itemName]:Clone()
	tool.Parent = player.Backpack
end

BuyItem.OnServerInvoke = function(player, itemName)
	local item = Config.Items[itemName]
	if not item then
		return false, "Unknown item"
	end

	local coins = player.leaderstats.Coins
	if coins.Value < item.Price then
		return false, "Not enough coins"
	end

	if not canOwnMore(player, itemName, item) then
		return false, "Inventory full"
	end

	grantItem(player, itemName)
	coins.Value -= item.Price
	print(`[Shop] {player.Name} bought {itemName} for {item.Price}`)
	return true
end

Players.PlayerAdded:Connect(function(player)
	print(`[Shop] {player.Name} joined`)
end)
