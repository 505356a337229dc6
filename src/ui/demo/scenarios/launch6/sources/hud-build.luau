local StarterGui = game:GetService("StarterGui")
if StarterGui:FindFirstChild("BossHud") then
	StarterGui.BossHud:Destroy()
end

local hud = Instance.new("ScreenGui")
hud.Name = "BossHud"
hud.ResetOnSpawn = false

local bar = Instance.new("Frame")
bar.Name = "BossBar"
bar.AnchorPoint = Vector2.new(0.5, 0)
bar.Position = UDim2.new(0.5, 0, 0, 24)
bar.Size = UDim2.fromOffset(560, 44)
bar.BackgroundColor3 = Color3.fromRGB(12, 8, 8)
bar.Parent = hud
Instance.new("UICorner", bar).CornerRadius = UDim.new(0, 8)

local fill = Instance.new("Frame")
fill.Name = "Fill"
fill.Position = UDim2.fromOffset(8, 26)
fill.Size = UDim2.new(1, -16, 0, 10)
fill.BackgroundColor3 = Color3.fromRGB(255, 120, 40)
fill.BorderSizePixel = 0
fill.Parent = bar

hud.Parent = StarterGui
print("Boss health bar built")
