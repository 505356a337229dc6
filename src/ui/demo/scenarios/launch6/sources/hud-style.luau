local hud = game:GetService("StarterGui").BossHud

local function add(className, name, parent, position, size)
	local element = Instance.new(className)
	element.Name = name
	element.Position = position
	element.Size = size
	element.BorderSizePixel = 0
	element.BackgroundTransparency = if className == "Frame" then 0 else 1
	element.Parent = parent
	return element
end

for name, alignment in { Title = Enum.TextXAlignment.Left, Phase = Enum.TextXAlignment.Right } do
	local label = add("TextLabel", name, hud.BossBar, UDim2.fromOffset(30, 4), UDim2.new(1, -38, 0, 18))
	label.Text = ""
	label.Font = Enum.Font.GothamBold
	label.TextSize = 14
	label.TextColor3 = Color3.new(1, 1, 1)
	label.TextXAlignment = alignment
end

for _, fraction in { 0.65, 0.3 } do
	local position = UDim2.new(fraction, 8 - 16 * fraction, 0, 24)
	add("Frame", "PhaseMarker", hud.BossBar, position, UDim2.fromOffset(2, 14)).ZIndex = 2
end

local heart = add("ImageLabel", "Icon", hud.BossBar, UDim2.fromOffset(8, 5), UDim2.fromOffset(16, 16))
heart.Image = "rbxassetid://14253640198"
local shield = add("ImageLabel", "Icon", hud.ShieldButton, UDim2.fromOffset(34, 10), UDim2.fromOffset(28, 28))
shield.Image = "rbxassetid://14253659021"

print("Boss health bar built")
