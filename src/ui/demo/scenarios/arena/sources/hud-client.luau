local TweenService = game:GetService("TweenService")

local gui = script.Parent
local bar = gui:WaitForChild("Bar")
local boss = workspace:WaitForChild("Arena"):WaitForChild("MagmaGolem"):WaitForChild("Humanoid")

local function colorAt(fraction)
	if fraction > 0.65 then
		return Color3.fromRGB(255, 140, 40)
	elseif fraction > 0.3 then
		return Color3.fromRGB(255, 84, 36)
	end
	return Color3.fromRGB(190, 24, 24)
end

local function showHealth()
	local fraction = math.max(0, boss.Health / boss.MaxHealth)
	TweenService:Create(bar.Fill, TweenInfo.new(0.25), { Size = UDim2.fromScale(fraction, 1) }):Play()
	bar.Fill.BackgroundColor3 = colorAt(fraction)
	bar.Label.Text = `MAGMA GOLEM  {math.ceil(boss.Health)} / {boss.MaxHealth}`
	gui.Enabled = true
end

boss.HealthChanged:Connect(showHealth)
showHealth()

boss.Died:Connect(function()
	task.wait(2)
	gui.Enabled = false
end)
