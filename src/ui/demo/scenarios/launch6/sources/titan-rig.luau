local titan = workspace.Arena.MagmaTitan

for _, part in titan:GetChildren() do
	if part:IsA("BasePart") and part ~= titan.PrimaryPart then
		local weld = Instance.new("WeldConstraint")
		weld.Part0 = titan.PrimaryPart
		weld.Part1 = part
		weld.Parent = part
	end
end

local humanoid = Instance.new("Humanoid")
humanoid.RequiresNeck = false
humanoid.MaxHealth = 1000
humanoid.Health = humanoid.MaxHealth
humanoid.Parent = titan

print("Humanoid added")
