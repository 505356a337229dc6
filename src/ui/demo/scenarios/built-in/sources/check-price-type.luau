local item = game:GetService("ReplicatedStorage").ShopItems:GetChildren()[1]
print(typeof(item:GetAttribute("Price")))
