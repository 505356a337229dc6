-- Quotes and performs rebirths. The client sends nothing but an action word.

local Players = game:GetService("Players")
local ReplicatedStorage = game:GetService("ReplicatedStorage")
local ServerScriptService = game:GetService("ServerScriptService")

local Economy = require(ServerScriptService:WaitForChild("Economy", 10))

local requestRebirth = assert(ReplicatedStorage:WaitForChild("RequestRebirth", 10), "RequestRebirth is missing") :: RemoteFunction

local busy: { [Player]: boolean } = {}

-- Must not yield: the balance that was checked has to be the one that is reset.
local function rebirth(coins: IntValue, rebirths: IntValue, cost: number): (boolean, string)
	if coins.Value < cost then
		return false, "Not enough coins"
	end
	-- Reset the upgrades that coins bought here as well.
	coins.Value = 0
	rebirths.Value += 1
	return true, "Reborn"
end

requestRebirth.OnServerInvoke = function(player: Player, action: unknown): (boolean, string | number)
	local coins, rebirths = Economy.getStats(player)
	if not coins or not rebirths then
		return false, "Data not loaded yet"
	end
	local cost = Economy.rebirthCost(rebirths.Value)
	if action == "quote" then
		return true, cost
	end

	if busy[player] then
		return false, "Busy"
	end
	busy[player] = true
	local ok, message = rebirth(coins, rebirths, cost)
	busy[player] = nil
	return ok, message
end

Players.PlayerRemoving:Connect(function(player: Player)
	busy[player] = nil
end)
