local ReplicatedStorage = game:GetService("ReplicatedStorage")
local TweenService = game:GetService("TweenService")

local player = game:GetService("Players").LocalPlayer
local bar = script.Parent:WaitForChild("BossBar")
local titan = workspace:WaitForChild("Arena"):WaitForChild("MagmaTitan"):WaitForChild("Humanoid")
local phaseChanged = ReplicatedStorage:WaitForChild("BossEvents"):WaitForChild("PhaseChanged")

local PHASE_LABELS = { "PHASE I", "PHASE II", "PHASE III" }
local EASE = TweenInfo.new(0.25, Enum.EasingStyle.Quad)

local function update()
	local fraction = math.max(0, titan.Health / titan.MaxHealth)
	TweenService:Create(bar.Fill, EASE, { Size = UDim2.new(fraction, -16 * fraction, 0, 10) }):Play()
	bar.Title.Text = `MAGMA TITAN  {math.ceil(titan.Health)} / {titan.MaxHealth}`
end

titan.HealthChanged:Connect(update)
update()

phaseChanged.OnClientEvent:Connect(function(index)
	bar.Phase.Text = PHASE_LABELS[index] or ""
end)

script.Parent:WaitForChild("ShieldButton").Activated:Connect(function()
	local character = player.Character
	if character then
		character:SetAttribute("ShieldUp", not character:GetAttribute("ShieldUp"))
		print("ShieldUp =", character:GetAttribute("ShieldUp"))
	end
end)
