local ReplicatedStorage = game:GetService("ReplicatedStorage")
local StarterGui = game:GetService("StarterGui")

local function ensure(parent, className, name)
	local child = parent:FindFirstChild(name) or Instance.new(className)
	child.Name = name
	child.Parent = parent
	return child
end

local remotes = ensure(ReplicatedStorage, "Folder", "Remotes")
ensure(remotes, "RemoteFunction", "ClaimDaily")
ensure(remotes, "RemoteFunction", "BuyItem")
ensure(remotes, "RemoteEvent", "RoundTick")

local oldHud = StarterGui:FindFirstChild("HUD")
if oldHud then
	oldHud:Destroy()
end
local hud = ensure(StarterGui, "ScreenGui", "HUD")
hud.ResetOnSpawn = false

local function box(parent, className, name, position, text)
	local element = ensure(parent, className, name)
	element.Position = position
	element.Size = UDim2.fromOffset(180, 44)
	element.BackgroundColor3 = Color3.fromRGB(28, 32, 56)
	ensure(element, "UICorner", "Corner").CornerRadius = UDim.new(0, 10)
	if text then
		element.Text = text
		element.Font = Enum.Font.GothamBold
		element.TextSize = 18
		element.TextColor3 = Color3.new(1, 1, 1)
	end
	return element
end

box(hud, "TextLabel", "CoinsLabel", UDim2.fromOffset(20, 20), "0 coins")
box(hud, "TextLabel", "TimerLabel", UDim2.new(0.5, -90, 0, 20), "Intermission 0:15")
box(hud, "TextButton", "DailyButton", UDim2.fromOffset(20, 76), "Daily reward")
box(hud, "TextButton", "ShopButton", UDim2.fromOffset(20, 132), "Shop")

local panel = box(hud, "Frame", "ShopPanel", UDim2.fromScale(0.5, 0.5))
panel.AnchorPoint = Vector2.new(0.5, 0.5)
panel.Size = UDim2.fromOffset(220, 196)
panel.BackgroundColor3 = Color3.fromRGB(14, 16, 30)
panel.Visible = false
box(panel, "TextButton", "RapidBlaster", UDim2.fromOffset(20, 20), "Rapid Blaster 250")
box(panel, "TextButton", "NeonTrail", UDim2.fromOffset(20, 76), "Neon Trail 150")
box(panel, "TextButton", "SpeedBoots", UDim2.fromOffset(20, 132), "Speed Boots 400")

print("HUD, shop panel and remotes built")
