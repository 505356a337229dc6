local terrain = workspace.Terrain
terrain:Clear()

terrain:FillBall(Vector3.new(0, -70, 0), 240, Enum.Material.Basalt)
terrain:FillCylinder(CFrame.new(0, -4, 0), 14, 190, Enum.Material.Rock)

-- The crater and its floor.
terrain:FillCylinder(CFrame.new(0, 14, 0), 60, 84, Enum.Material.Air)
terrain:FillCylinder(CFrame.new(0, -14, 0), 14, 80, Enum.Material.Slate)

print("Island sculpted")
