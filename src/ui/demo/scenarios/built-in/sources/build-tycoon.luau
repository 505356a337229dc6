local ReplicatedStorage = game:GetService("ReplicatedStorage")
local StarterGui = game:GetService("StarterGui")

local function make(className, properties, parent)
	local instance = Instance.new(className)
	for name, value in properties do
		instance[name] = value
	end
	instance.Parent = parent
	return instance
end

local tycoon = make("Folder", { Name = "Tycoon" }, workspace)
make("Folder", { Name = "Ore" }, tycoon)
make("Part", {
	Name = "Dropper",
	Anchored = true,
	CanCollide = false,
	Size = Vector3.new(4, 2, 4),
	Position = Vector3.new(0, 10, -20),
	Color = Color3.fromRGB(0, 200, 255),
}, tycoon)
make("Part", {
	Name = "Collector",
	Anchored = true,
	Size = Vector3.new(8, 1, 8),
	Position = Vector3.new(0, 0.5, -20),
	Color = Color3.fromRGB(60, 255, 140),
}, tycoon)

make("RemoteEvent", { Name = "CashUpdated" }, ReplicatedStorage)
make("RemoteEvent", { Name = "RequestUpgrade" }, ReplicatedStorage)

local gui = make("ScreenGui", { Name = "CashUI", ResetOnSpawn = false }, StarterGui)
local frame = make("Frame", {
	Name = "Panel",
	Position = UDim2.fromOffset(20, 20),
	Size = UDim2.fromOffset(200, 104),
	BackgroundColor3 = Color3.fromRGB(20, 22, 34),
}, gui)
make("TextLabel", {
	Name = "CashLabel",
	Text = "$0",
	TextSize = 28,
	TextColor3 = Color3.new(1, 1, 1),
	Size = UDim2.new(1, 0, 0, 52),
	BackgroundTransparency = 1,
}, frame)
make("TextButton", {
	Name = "UpgradeButton",
	Text = "Upgrade",
	TextSize = 18,
	Position = UDim2.fromOffset(12, 56),
	Size = UDim2.new(1, -24, 0, 36),
	BackgroundColor3 = Color3.fromRGB(60, 255, 140),
}, frame)

print("Tycoon parts and cash UI built")
