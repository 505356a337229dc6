-- Builds the starter place: a corner shop on a green, with a door, a few coins and a menu.

local function make(className, properties, children)
	local instance = Instance.new(className)
	for name, value in properties do
		instance[name] = value
	end
	for _, child in children or {} do
		child.Parent = instance
	end
	return instance
end

local function block(name, size, position, color, material, more)
	local part = make("Part", {
		Name = name,
		Anchored = true,
		Size = size,
		Position = position,
		Color = color,
		Material = material,
	})
	for property, value in more or {} do
		part[property] = value
	end
	return part
end

local BRICK, WOOD = Color3.fromRGB(168, 92, 70), Color3.fromRGB(124, 86, 54)

block("Baseplate", Vector3.new(256, 16, 256), Vector3.new(0, -8, 0), Color3.fromRGB(96, 138, 74), "Grass", {
	Locked = true,
}).Parent = workspace

make("SpawnLocation", {
	Anchored = true,
	Size = Vector3.new(8, 1, 8),
	Position = Vector3.new(0, 0.5, 26),
	Color = Color3.fromRGB(200, 200, 204),
	Material = "Concrete",
}).Parent = workspace

local door = block("Door", Vector3.new(5, 8, 0.5), Vector3.new(0, 5, 8), WOOD, "WoodPlanks")
make("ProximityPrompt", { ActionText = "Open", ObjectText = "Door" }).Parent = door

make("Model", { Name = "Shop" }, {
	block("Floor", Vector3.new(24, 1, 16), Vector3.new(0, 0.5, 0), Color3.fromRGB(190, 176, 150), "Wood"),
	block("BackWall", Vector3.new(24, 11, 1), Vector3.new(0, 6.5, -7.5), BRICK, "Brick"),
	block("LeftWall", Vector3.new(1, 11, 14), Vector3.new(-11.5, 6.5, 0), BRICK, "Brick"),
	block("RightWall", Vector3.new(1, 11, 14), Vector3.new(11.5, 6.5, 0), BRICK, "Brick"),
	block("FrontLeft", Vector3.new(9.5, 11, 1), Vector3.new(-7.25, 6.5, 7.5), BRICK, "Brick"),
	block("FrontRight", Vector3.new(9.5, 11, 1), Vector3.new(7.25, 6.5, 7.5), BRICK, "Brick"),
	block("Lintel", Vector3.new(5, 3, 1), Vector3.new(0, 10.5, 7.5), BRICK, "Brick"),
	block("Roof", Vector3.new(27, 1, 19), Vector3.new(0, 12.5, 0), Color3.fromRGB(70, 78, 96), "Slate"),
	block("Counter", Vector3.new(10, 3.5, 2), Vector3.new(0, 2.75, -3), WOOD, "Wood"),
	door,
}).Parent = workspace

local coins = make("Folder", { Name = "Coins" })
for index, spot in { Vector3.new(-18, 2, 16), Vector3.new(16, 2, 20), Vector3.new(20, 2, -4), Vector3.new(-20, 2, -8) } do
	block(`Coin{index}`, Vector3.new(0.4, 3, 3), spot, Color3.fromRGB(255, 200, 40), "Metal", {
		Shape = "Cylinder",
		CanCollide = false,
	}).Parent = coins
end
coins.Parent = workspace

for index, spot in { Vector3.new(-24, 0, 4), Vector3.new(26, 0, 10) } do
	make("Model", { Name = `Tree{index}` }, {
		block("Trunk", Vector3.new(2, 10, 2), spot + Vector3.new(0, 5, 0), WOOD, "Wood"),
		block("Leaves", Vector3.new(9, 9, 9), spot + Vector3.new(0, 13, 0), Color3.fromRGB(58, 112, 52), "LeafyGrass", {
			Shape = "Ball",
		}),
	}).Parent = workspace
end

make("RemoteFunction", { Name = "BuyItem", Parent = game.ReplicatedStorage }, {})

local INK, PAPER = Color3.fromRGB(40, 44, 58), Color3.fromRGB(250, 246, 236)

local function rounded(pixels)
	return make("UICorner", { CornerRadius = UDim.new(0, pixels) })
end

make("ScreenGui", { Name = "ShopGui", ResetOnSpawn = false }, {
	make("TextButton", {
		Name = "OpenButton",
		AnchorPoint = Vector2.new(1, 0.5),
		Position = UDim2.new(1, -16, 0.5, 0),
		Size = UDim2.fromOffset(120, 48),
		BackgroundColor3 = Color3.fromRGB(232, 120, 60),
		Text = "Shop",
		TextColor3 = INK,
		TextSize = 22,
		Font = "FredokaOne",
	}, { rounded(12) }),
	make("Frame", {
		Name = "Menu",
		AnchorPoint = Vector2.new(0.5, 0.5),
		Position = UDim2.fromScale(0.5, 0.5),
		Size = UDim2.fromOffset(320, 280),
		BackgroundColor3 = PAPER,
		Visible = false,
	}, {
		rounded(16),
		make("TextLabel", {
			Name = "Title",
			BackgroundTransparency = 1,
			Position = UDim2.fromOffset(16, 12),
			Size = UDim2.new(1, -32, 0, 36),
			Text = "Corner Shop",
			TextColor3 = INK,
			TextSize = 24,
			Font = "FredokaOne",
		}),
		make("Frame", {
			Name = "Items",
			BackgroundTransparency = 1,
			Position = UDim2.fromOffset(16, 60),
			Size = UDim2.new(1, -32, 1, -76),
		}, {
			make("UIListLayout", { Padding = UDim.new(0, 10), SortOrder = "LayoutOrder" }),
			make("TextButton", {
				Name = "Template",
				Visible = false,
				Size = UDim2.new(1, 0, 0, 48),
				BackgroundColor3 = Color3.fromRGB(222, 232, 214),
				TextColor3 = INK,
				TextSize = 18,
				Font = "GothamMedium",
			}, { rounded(10) }),
		}),
	}),
}).Parent = game.StarterGui
