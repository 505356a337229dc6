-- Sends the aim point. The cooldown here only saves traffic: the server enforces its own.

local Players = game:GetService("Players")

local COOLDOWN = 0.4

local tool = script.Parent :: Tool
local fire = assert(tool:WaitForChild("Fire", 10), "Fire is missing") :: RemoteEvent
local mouse = Players.LocalPlayer:GetMouse()

local lastShotAt = -math.huge

tool.Activated:Connect(function()
	if os.clock() - lastShotAt >= COOLDOWN then
		lastShotAt = os.clock()
		fire:FireServer(mouse.Hit.Position)
	end
end)
