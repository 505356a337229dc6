-- What players buy and earn. Nobody owns anything until a script or a test says so.

local classes = require("classes")
local instances = require("instances")

local function never()
	return false
end

-- The player closes the window without buying.
local function declined(event)
	return function(self, player, id)
		instances.fire(self, event, player, id, false)
	end
end

classes.describe({
	MarketplaceService = {
		methods = {
			UserOwnsGamePassAsync = never,
			PlayerOwnsAsset = never,
			PlayerOwnsAssetAsync = never,
			PromptGamePassPurchase = declined("PromptGamePassPurchaseFinished"),
			PromptPurchase = declined("PromptPurchaseFinished"),
			PromptProductPurchase = function(self, player, id)
				instances.fire(self, "PromptProductPurchaseFinished", player.UserId, id, false)
			end,
			GetProductInfo = function(_, id)
				return { Name = `Product {id}`, PriceInRobux = 50, IsForSale = true, AssetId = id }
			end,
			GetProductInfoAsync = function(_, id)
				return { Name = `Product {id}`, PriceInRobux = 50, IsForSale = true, AssetId = id }
			end,
		},
	},
	PolicyService = {
		methods = {
			GetPolicyInfoForPlayerAsync = function()
				return { ArePaidRandomItemsRestricted = false, IsPaidItemTradingAllowed = true, AllowedExternalLinkReferences = {} }
			end,
		},
	},
	BadgeService = {
		methods = {
			UserHasBadgeAsync = never,
			AwardBadge = never,
			AwardBadgeAsync = never,
		},
	},
})

return nil
