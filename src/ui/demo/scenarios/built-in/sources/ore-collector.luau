local CashUpdated = game:GetService("ReplicatedStorage").CashUpdated
local tycoon = workspace.Tycoon

local ORE_VALUE = 5
local cash = 0

tycoon.Collector.Touched:Connect(function(part)
	if part.Parent ~= tycoon.Ore then
		return
	end
	part:Destroy()
	cash += ORE_VALUE
	CashUpdated:FireAllClients(cash)
	print(`[OreCollector] +{ORE_VALUE} cash, total {cash}`)
end)
