-- Gives every player a purse, which also shows in the player list.

local Players = game:GetService("Players")

local START_COINS = 25

local function addStats(player)
	local stats = Instance.new("Folder")
	stats.Name = "leaderstats"

	local coins = Instance.new("IntValue")
	coins.Name = "Coins"
	coins.Value = START_COINS
	coins.Parent = stats

	stats.Parent = player
end

Players.PlayerAdded:Connect(addStats)
for _, player in Players:GetPlayers() do
	addStats(player)
end
