local Players = game:GetService("Players")
local boss = workspace.Arena.MagmaGolem.Humanoid

-- Stands in for a player who attacks the golem.
if #Players:GetPlayers() == 0 then
	Players.PlayerAdded:Wait()
end
task.wait(3)
while boss.Health > 0 do
	boss:TakeDamage(50)
	task.wait(1.4)
end
