-- What players buy and earn. Nobody owns or buys anything until a test says so (backend.luau).

local backend = require("backend")
local classes = require("classes")
local instances = require("instances")
local scheduler = require("scheduler")
local types = require("types")

local market = {}

local state = instances.state

local purchaseCount = 0

local function never()
	return false
end

-- Hands a receipt to the server's callback and returns its decision, or nothing when no script has set one.
function market.deliverReceipt(server: any, userId: number, productId: number, purchaseId: string): any
	local service = server:service("MarketplaceService")
	local handler = state(service).ProcessReceipt
	local receipt = { PlayerId = userId, ProductId = productId, PurchaseId = purchaseId, CurrencySpent = 50 }
	return handler and handler.callback(receipt)
end

-- The server of the game in which this player plays.
local function serverOf(player)
	return state(state(player).origin or player).world
end

-- Both sides hear that a prompt has closed.
local function announceClosed(event, player, id, isBought)
	local original = state(player).origin or player
	for _, each in { original, state(original).twin } do
		local buyer = if event == "PromptProductPurchaseFinished" then each.UserId else each
		instances.fire(state(each).world:service("MarketplaceService"), event, buyer, id, isBought)
	end
end

local function prompt(event, buy)
	return function(_, player, id)
		types.expect(player, 1, "Instance")
		types.expect(id, 2, "number")
		if backend.acceptsPurchases and buy then
			buy(player, id)
		end
		announceClosed(event, player, id, backend.acceptsPurchases)
	end
end

local function productInfo(_, id)
	return { Name = `Product {id}`, PriceInRobux = 50, IsForSale = true, AssetId = id }
end

classes.describe({
	MarketplaceService = {
		methods = {
			UserOwnsGamePassAsync = function(_, userId, passId)
				types.expect(userId, 1, "number")
				return table.find(backend.ownedPasses, types.expect(passId, 2, "number")) ~= nil
			end,
			PlayerOwnsAsset = never,
			PlayerOwnsAssetAsync = never,
			PromptPurchase = prompt("PromptPurchaseFinished"),
			PromptGamePassPurchase = prompt("PromptGamePassPurchaseFinished", function(_, id)
				table.insert(backend.ownedPasses, id)
			end),
			PromptProductPurchase = prompt("PromptProductPurchaseFinished", function(player, id)
				purchaseCount += 1
				local server = serverOf(player)
				scheduler.defer(server.context, market.deliverReceipt, nil, server, player.UserId, id, `purchase-{purchaseCount}`)
			end),
			GetProductInfo = productInfo,
			GetProductInfoAsync = productInfo,
		},
	},
	PolicyService = {
		methods = {
			GetPolicyInfoForPlayerAsync = function(_, player)
				types.expect(player, 1, "Instance")
				if backend.policySeconds > 0 then
					scheduler.sleep(backend.policySeconds)
				end
				if backend.policy == "fails" then
					error("GetPolicyInfoForPlayerAsync failed: HTTP 500 (Internal Server Error)", 0)
				end
				return {
					ArePaidRandomItemsRestricted = backend.policy == "restricted",
					IsPaidItemTradingAllowed = true,
					AllowedExternalLinkReferences = {},
				}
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

return market
