local terrain = workspace.Terrain
terrain:Clear()

terrain:FillBall(Vector3.new(0, -150, 0), 190, Enum.Material.Basalt)
terrain:FillCylinder(CFrame.new(0, 30, 0), 60, 70, Enum.Material.Air)
terrain:FillCylinder(CFrame.new(0, -2, 0), 4, 66, Enum.Material.CrackedLava)

print("Island and crater sculpted")
