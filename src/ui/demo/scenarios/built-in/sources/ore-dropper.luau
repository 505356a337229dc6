local tycoon = workspace.Tycoon
local DROP_INTERVAL = 2

while true do
	task.wait(DROP_INTERVAL)
	local ore = Instance.new("Part")
	ore.Name = "Ore"
	ore.Size = Vector3.new(1, 1, 1)
	ore.Material = Enum.Material.Neon
	ore.Position = tycoon.Dropper.Position + Vector3.new(0, 2, 0)
	ore.Parent = tycoon.Ore
	print("[OreDropper] Ore spawned")
end
