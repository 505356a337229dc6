local Players = game:GetService("Players")

local PlayerData = require(script.Parent.PlayerData)
local RoundTick = game:GetService("ReplicatedStorage").Remotes.RoundTick

local INTERMISSION_SECONDS = 15
local ROUND_SECONDS = 120
local ROUND_REWARD = 25

local function countDown(phase, seconds)
	for left = seconds, 0, -1 do
		RoundTick:FireAllClients(phase, left)
		task.wait(1)
	end
end

while true do
	countDown("Intermission", INTERMISSION_SECONDS)
	countDown("Round", ROUND_SECONDS)

	for _, player in Players:GetPlayers() do
		PlayerData.Update(player, function(record)
			record.coins += ROUND_REWARD
		end)
	end
end
