local ReplicatedStorage = game:GetService("ReplicatedStorage")

local panel = script.Parent:WaitForChild("Panel")
local cashLabel = panel:WaitForChild("CashLabel")
local upgradeButton = panel:WaitForChild("UpgradeButton")

ReplicatedStorage.CashUpdated.OnClientEvent:Connect(function(cash)
	cashLabel.Text = "$" .. cash
	print("[CashUI] Updated to " .. cashLabel.Text)
end)

upgradeButton.Activated:Connect(function()
	ReplicatedStorage.RequestUpgrade:FireServer()
end)
