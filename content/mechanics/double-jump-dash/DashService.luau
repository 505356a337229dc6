-- Accepts dashes under the server's own cooldown, for effects that must not depend on the client's word.

local Players = game:GetService("Players")
local ReplicatedStorage = game:GetService("ReplicatedStorage")
local Workspace = game:GetService("Workspace")

-- Below the client's 1.5, so that uneven latency does not drop an honest dash.
local COOLDOWN = 1.2

local dashEvent = assert(ReplicatedStorage:WaitForChild("DashEvent", 10), "DashEvent is missing") :: RemoteEvent

local lastDashAt: { [Player]: number } = {}

dashEvent.OnServerEvent:Connect(function(player: Player)
	local now = os.clock()
	if now - (lastDashAt[player] or -math.huge) < COOLDOWN then
		return
	end
	lastDashAt[player] = now
	-- Grant invulnerability or charge stamina here. Other clients can watch the attribute to draw a trail.
	player:SetAttribute("LastDash", Workspace:GetServerTimeNow())
end)

Players.PlayerRemoving:Connect(function(player: Player)
	lastDashAt[player] = nil
end)
