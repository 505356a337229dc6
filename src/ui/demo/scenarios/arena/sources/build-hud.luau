local StarterGui = game:GetService("StarterGui")
local previous = StarterGui:FindFirstChild("BossHud")
if previous then
	previous:Destroy()
end

local gui = Instance.new("ScreenGui")
gui.Name = "BossHud"
gui.Enabled = false
gui.ResetOnSpawn = false

local bar = Instance.new("Frame")
bar.Name = "Bar"
bar.AnchorPoint = Vector2.new(0.5, 0)
bar.Position = UDim2.new(0.5, 0, 0, 56)
bar.Size = UDim2.fromOffset(480, 16)
bar.BackgroundColor3 = Color3.fromRGB(18, 12, 12)
bar.Parent = gui

local fill = Instance.new("Frame")
fill.Name = "Fill"
fill.Size = UDim2.fromScale(1, 1)
fill.BackgroundColor3 = Color3.fromRGB(255, 140, 40)
fill.Parent = bar

local label = Instance.new("TextLabel")
label.Name = "Label"
label.Position = UDim2.fromOffset(0, -28)
label.Size = UDim2.new(1, 0, 0, 24)
label.BackgroundTransparency = 1
label.Font = Enum.Font.GothamBold
label.TextSize = 18
label.TextColor3 = Color3.new(1, 1, 1)
label.Parent = bar

gui.Parent = StarterGui
print("Boss health bar built")
