-- Coins lie around the shop. Who touches one gets it, and after a while it comes back.

local Players = game:GetService("Players")

local COIN_VALUE = 5
local RESPAWN_SECONDS = 10

for _, coin in workspace.Coins:GetChildren() do
	coin.Touched:Connect(function(hit)
		local player = Players:GetPlayerFromCharacter(hit.Parent)
		if not player or coin.Transparency == 1 then
			return
		end
		coin.Transparency = 1
		player.leaderstats.Coins.Value += COIN_VALUE
		task.wait(RESPAWN_SECONDS)
		coin.Transparency = 0
	end)
end
