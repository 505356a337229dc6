local Players = game:GetService("Players")
local pool = workspace:WaitForChild("Arena"):WaitForChild("LavaPool")

local burning = {}

pool.Touched:Connect(function(part)
	if Players:GetPlayerFromCharacter(part.Parent) then
		burning[part.Parent] = true
	end
end)

pool.TouchEnded:Connect(function(part)
	if part.Parent then
		burning[part.Parent] = nil
	end
end)

while true do
	task.wait(0.5)
	for character in burning do
		local humanoid = character:FindFirstChildOfClass("Humanoid")
		if humanoid and humanoid.Health > 0 then
			humanoid:TakeDamage(12)
		else
			burning[character] = nil
		end
	end
end
