local titan = workspace.Arena.MagmaTitan

local function glow(name, size, cframe)
	local part = Instance.new("Part")
	part.Name = name
	part.Anchored = true
	part.Material = Enum.Material.Neon
	part.Color = Color3.fromRGB(255, 140, 40)
	part.Size = size
	part.CFrame = cframe
	part.Parent = titan
	return part
end

glow("EyeL", Vector3.new(1.4, 0.7, 0.3), titan.Head.CFrame * CFrame.new(-1.4, 0.6, -3))
glow("EyeR", Vector3.new(1.4, 0.7, 0.3), titan.Head.CFrame * CFrame.new(1.4, 0.6, -3))
glow("Core", Vector3.new(4, 4, 4), titan.Torso.CFrame * CFrame.new(0, 2, -3.2)).Shape = Enum.PartType.Ball

print("Eyes and core added")
