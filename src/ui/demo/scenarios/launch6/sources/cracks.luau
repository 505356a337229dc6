local arena = workspace:FindFirstChild("Arena") or Instance.new("Folder")
arena.Name = "Arena"
arena.Parent = workspace

local cracks = Instance.new("Folder")
cracks.Name = "LavaCracks"
for index = 1, 36 do
	local angle = math.rad(index * 10 + math.random(-4, 4))
	local radius = math.random(24, 46)
	local crack = Instance.new("Part")
	crack.Anchored = true
	crack.CanCollide = false
	crack.Material = Enum.Material.Neon
	crack.Color = Color3.fromRGB(255, 110, 30)
	crack.Size = Vector3.new(0.4, 0.2, math.random(3, 8))
	crack.CFrame = CFrame.new(math.cos(angle) * radius, 14.1, math.sin(angle) * radius) * CFrame.Angles(0, angle + 1.2, 0)
	crack.Parent = cracks
end
cracks.Parent = arena

print("Placed 36 lava cracks")
