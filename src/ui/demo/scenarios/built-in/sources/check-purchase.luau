local ReplicatedStorage = game:GetService("ReplicatedStorage")
ReplicatedStorage.PurchaseItem:FireServer(ReplicatedStorage.ShopItems:GetChildren()[1])
task.wait(0.2)
local player = game:GetService("Players"):GetPlayers()[1]
print("Cash after purchase:", player.leaderstats.Cash.Value)
