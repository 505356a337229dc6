local Players = game:GetService("Players")
local ReplicatedStorage = game:GetService("ReplicatedStorage")

local remotes = ReplicatedStorage:WaitForChild("Remotes")
local coins = Players.LocalPlayer:WaitForChild("leaderstats"):WaitForChild("Coins")

local hud = script.Parent
local coinsLabel = hud:WaitForChild("CoinsLabel")
local timerLabel = hud:WaitForChild("TimerLabel")
local dailyButton = hud:WaitForChild("DailyButton")
local shopButton = hud:WaitForChild("ShopButton")
local shopPanel = hud:WaitForChild("ShopPanel")

local DAILY_LABEL = dailyButton.Text

local function showCoins()
	coinsLabel.Text = `{coins.Value} coins`
end

coins.Changed:Connect(showCoins)
showCoins()

remotes.RoundTick.OnClientEvent:Connect(function(phase, left)
	timerLabel.Text = string.format("%s %d:%02d", phase, left // 60, left % 60)
end)

dailyButton.Activated:Connect(function()
	local claimed, answer = remotes.ClaimDaily:InvokeServer()
	dailyButton.Text = if claimed then `+{answer} coins` else answer
	task.wait(2)
	dailyButton.Text = DAILY_LABEL
end)

shopButton.Activated:Connect(function()
	shopPanel.Visible = not shopPanel.Visible
end)

-- Each button in the panel is named after its item.
for _, button in shopPanel:GetChildren() do
	if button:IsA("TextButton") then
		button.Activated:Connect(function()
			local bought, reason = remotes.BuyItem:InvokeServer(button.Name)
			button.Text = if bought then "Owned" else reason
		end)
	end
end
