local boss = workspace:WaitForChild("Arena"):WaitForChild("MagmaGolem"):WaitForChild("Humanoid")

while boss.Health > 0 do
	task.wait(0.5)
end
print("PLAYTEST_DONE")
