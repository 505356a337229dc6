local player = game:GetService("Players").LocalPlayer
local BuyItem = game:GetService("ReplicatedStorage"):WaitForChild("Remotes"):WaitForChild("BuyItem")
local coins = player:WaitForChild("leaderstats"):WaitForChild("Coins")
local backpack = player:WaitForChild("Backpack")

local REQUESTS = 5
local lines, answered = {}, 0
for request = 1, REQUESTS do
	task.spawn(function()
		local bought, reason = BuyItem:InvokeServer("Sword")
		lines[request] = `Request {request}: {bought}` .. (if reason then ` ({reason})` else "")
		answered += 1
	end)
end
while answered < REQUESTS do
	task.wait()
end
task.wait(0.5)

for request = 1, REQUESTS do
	print(lines[request])
end
local swords = 0
for _, tool in backpack:GetChildren() do
	if tool.Name == "Sword" then
		swords += 1
	end
end
print("Coins left:", coins.Value)
print("Swords:", swords)
print("PLAYTEST_DONE")
