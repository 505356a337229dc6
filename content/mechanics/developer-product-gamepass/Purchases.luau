-- Grants developer products exactly once and marks gamepass owners.

local MarketplaceService = game:GetService("MarketplaceService")
local Players = game:GetService("Players")
local ServerScriptService = game:GetService("ServerScriptService")

local PlayerData = require(ServerScriptService:WaitForChild("PlayerData", 10))

type Profile = { [string]: any }

local PROFILE_TIMEOUT = 30

-- Pass ids by name. An owner of "VIP" gets the attribute "OwnsVIP".
local GAMEPASSES: { [string]: number } = {
	VIP = 0,
}

-- Grants by product id. A grant must not yield: a repeated receipt could slip in before the purchase is recorded.
local PRODUCTS: { [number]: (Player, Profile) -> () } = {
	[0] = function(player, profile)
		profile.Coins += 1000
		local leaderstats = player:FindFirstChild("leaderstats")
		local coins = leaderstats and leaderstats:FindFirstChild("Coins")
		if coins and coins:IsA("IntValue") then
			coins.Value = profile.Coins
		end
	end,
}

-- Pending receipts arrive right after joining, often before the profile has loaded.
local function waitForProfile(player: Player): Profile?
	local deadline = os.clock() + PROFILE_TIMEOUT
	while not PlayerData.get(player) and player.Parent == Players and os.clock() < deadline do
		task.wait(0.25)
	end
	return PlayerData.get(player)
end

local function grantOnce(player: Player, profile: Profile, productId: number, purchaseKey: string): boolean
	if type(profile.Purchases) ~= "table" then
		profile.Purchases = {}
	end
	if profile.Purchases[purchaseKey] then
		return true
	end

	local grant = PRODUCTS[productId]
	if not grant then
		warn(`[Purchases] No grant for product {productId}`)
		return false
	end
	local ok, problem = pcall(grant, player, profile)
	if not ok then
		warn(`[Purchases] Granting product {productId} failed: {problem}`)
		return false
	end
	-- The item and its record sit in one profile, so they are saved together or not at all.
	profile.Purchases[purchaseKey] = true
	return true
end

MarketplaceService.ProcessReceipt = function(receipt): Enum.ProductPurchaseDecision
	local player = Players:GetPlayerByUserId(receipt.PlayerId)
	local profile = player and waitForProfile(player)
	if
		player
		and profile
		and grantOnce(player, profile, receipt.ProductId, tostring(receipt.PurchaseId))
		and PlayerData.save(player)
	then
		return Enum.ProductPurchaseDecision.PurchaseGranted
	end
	return Enum.ProductPurchaseDecision.NotProcessedYet
end

local function checkPass(player: Player, name: string, passId: number)
	local ok, owns = pcall(MarketplaceService.UserOwnsGamePassAsync, MarketplaceService, player.UserId, passId)
	if not ok then
		warn(`[Purchases] Could not check the pass {name}: {owns}`)
	elseif player.Parent == Players and not player:GetAttribute(`Owns{name}`) then
		-- A purchase that completed while the check was under way is not undone.
		player:SetAttribute(`Owns{name}`, owns)
	end
end

local function onPlayerAdded(player: Player)
	for name, passId in GAMEPASSES do
		if passId ~= 0 then
			task.spawn(checkPass, player, name, passId)
		end
	end
end

MarketplaceService.PromptGamePassPurchaseFinished:Connect(function(player: Player, boughtId: number, wasPurchased: boolean)
	for name, passId in GAMEPASSES do
		if wasPurchased and passId == boughtId then
			player:SetAttribute(`Owns{name}`, true)
		end
	end
end)

Players.PlayerAdded:Connect(onPlayerAdded)
for _, player in Players:GetPlayers() do
	onPlayerAdded(player)
end
