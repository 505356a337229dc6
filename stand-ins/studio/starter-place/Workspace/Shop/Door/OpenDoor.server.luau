-- Swings the shop's door open when a player asks for it, and shuts it again.

local TweenService = game:GetService("TweenService")

local OPEN_SECONDS = 4
local STAYS_OPEN_SECONDS = 5

local door = script.Parent
local prompt = door.ProximityPrompt
local closed = door.CFrame

local function swing(goal, seconds)
	local tween = TweenService:Create(door, TweenInfo.new(seconds), { CFrame = goal })
	tween:Play()
	tween.Completed:Wait()
end

prompt.Triggered:Connect(function()
	prompt.Enabled = false
	local hinge = closed * CFrame.new(-door.Size.X / 2, 0, 0)
	local opened = hinge * CFrame.Angles(0, math.rad(-100), 0) * CFrame.new(door.Size.X / 2, 0, 0)
	swing(opened, OPEN_SECONDS)
	task.wait(STAYS_OPEN_SECONDS)
	swing(closed, OPEN_SECONDS)
	prompt.Enabled = true
end)
