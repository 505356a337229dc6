local pillars = Instance.new("Folder")
pillars.Name = "Pillars"

for index = 1, 14 do
	local angle = index / 14 * 2 * math.pi
	local height = math.random(14, 30)
	local pillar = Instance.new("Part")
	pillar.Anchored = true
	pillar.Material = Enum.Material.Basalt
	pillar.Color = Color3.fromRGB(32, 26, 26)
	pillar.Size = Vector3.new(5, height, 5)
	pillar.CFrame = CFrame.new(math.cos(angle) * 52, 14 + height / 2, math.sin(angle) * 52)
		* CFrame.Angles(0, angle, math.rad(math.random(-5, 5)))
	pillar.Parent = pillars
end
pillars.Parent = workspace.Arena

print("Placed 14 pillars")
