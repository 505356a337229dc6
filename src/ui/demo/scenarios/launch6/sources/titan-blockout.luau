local titan = Instance.new("Model")
titan.Name = "MagmaTitan"

local function block(name, size, offset)
	local part = Instance.new("Part")
	part.Name = name
	part.Anchored = true
	part.Material = Enum.Material.Slate
	part.Color = Color3.fromRGB(46, 38, 36)
	part.Size = size
	part.Position = Vector3.new(0, 14, 0) + offset
	part.Parent = titan
	return part
end

titan.PrimaryPart = block("Torso", Vector3.new(12, 14, 8), Vector3.zero)
block("Head", Vector3.new(6, 6, 6), Vector3.new(0, 10, 0))
block("ArmL", Vector3.new(5, 15, 5), Vector3.new(-9, 0, 0))
block("ArmR", Vector3.new(5, 15, 5), Vector3.new(9, 0, 0))
titan.Parent = workspace:WaitForChild("Arena")

print("Blocked out the Titan")
