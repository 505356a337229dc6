local remotes = game:GetService("ReplicatedStorage"):WaitForChild("Remotes")
local coins = game:GetService("Players").LocalPlayer:WaitForChild("leaderstats"):WaitForChild("Coins")

local function check(name, passed)
	print((if passed then "PASS " else "FAIL ") .. name)
end

local claimed = remotes.ClaimDaily:InvokeServer()
task.wait(0.2)
check("daily reward grants 100", claimed and coins.Value == 100)
check("second claim rejected", not remotes.ClaimDaily:InvokeServer())

local bought, reason = remotes.BuyItem:InvokeServer("RapidBlaster")
check("shop rejects when short on coins", not bought and reason == "Not enough coins")

while coins.Value < 150 do
	coins.Changed:Wait()
end
check("shop buys an affordable item", remotes.BuyItem:InvokeServer("NeonTrail"))

local ticked = false
remotes.RoundTick.OnClientEvent:Connect(function()
	ticked = true
end)
task.wait(1.5)
check("round timer ticks", ticked)

print("PLAYTEST_DONE")
