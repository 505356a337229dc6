-- Opens and shuts the shop's menu, and buys what is clicked.

local ReplicatedStorage = game:GetService("ReplicatedStorage")

local shopItems = require(ReplicatedStorage.ShopItems)

local gui = script.Parent
local menu = gui.Menu

gui.OpenButton.Activated:Connect(function()
	menu.Visible = not menu.Visible
end)

for name, item in shopItems do
	local button = menu.Items.Template:Clone()
	button.Name = name
	button.LayoutOrder = item.order
	button.Text = `{name} - {item.price} coins`
	button.Visible = true
	button.Parent = menu.Items

	button.Activated:Connect(function()
		local bought = ReplicatedStorage.BuyItem:InvokeServer(name)
		menu.Title.Text = if bought then `You bought: {name}` else "Not enough coins"
	end)
end
