local terrain = workspace.Terrain
terrain:FillCylinder(CFrame.new(0, -10, 0), 8, 70, Enum.Material.CrackedLava)

-- Three channels run from the pool down to the sea.
for channel = 0, 2 do
	local angle = math.rad(25 + channel * 120)
	for step = 0, 13 do
		local radius = 70 + step * 9
		local center = Vector3.new(math.cos(angle) * radius, -6 - step * 0.5, math.sin(angle) * radius)
		terrain:FillBall(center, math.random(5, 7), Enum.Material.CrackedLava)
	end
end

print("Lava placed")
