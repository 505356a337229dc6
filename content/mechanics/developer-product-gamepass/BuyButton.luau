-- Only opens the prompt. The server grants the product when the receipt arrives.

local MarketplaceService = game:GetService("MarketplaceService")
local Players = game:GetService("Players")

local PRODUCT_ID = 0

local button = script.Parent :: GuiButton

button.Activated:Connect(function()
	MarketplaceService:PromptProductPurchase(Players.LocalPlayer, PRODUCT_ID)
end)
