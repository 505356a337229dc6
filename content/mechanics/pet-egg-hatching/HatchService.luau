-- Charges for an egg, rolls the pet and grants it. The client only hears the result.

local CollectionService = game:GetService("CollectionService")
local Players = game:GetService("Players")
local PolicyService = game:GetService("PolicyService")
local ReplicatedStorage = game:GetService("ReplicatedStorage")

local PetConfig = require(ReplicatedStorage:WaitForChild("PetConfig", 10))

-- Whether Coins can be bought with Robux, which makes eggs paid random items.
local CURRENCY_IS_PAID = true
local EGG_TAG = "Egg"

type Pet = { Name: string, Rarity: string, Weight: number }

local hatchResult = assert(ReplicatedStorage:WaitForChild("HatchResult", 10), "HatchResult is missing") :: RemoteEvent

local random = Random.new()
-- No entry means that the lookup has not finished.
local policies: { [Player]: "allowed" | "blocked" } = {}
local prompts: { [Instance]: RBXScriptConnection } = {}

local function roll(pool: { Pet }): Pet
	local total = 0
	for _, pet in pool do
		total += pet.Weight
	end
	local remainder = random:NextNumber() * total
	for _, pet in pool do
		remainder -= pet.Weight
		if remainder <= 0 then
			return pet
		end
	end
	return pool[#pool]
end

local function petsOf(player: Player): Instance
	local pets = player:FindFirstChild("Pets") or Instance.new("Folder")
	pets.Name = "Pets"
	pets.Parent = player
	return pets
end

-- Must not yield: two triggers could otherwise pass the check on the same coins.
local function hatch(player: Player, eggId: string)
	if CURRENCY_IS_PAID and policies[player] ~= "allowed" then
		hatchResult:FireClient(player, nil, "Unavailable")
		return
	end
	local egg = PetConfig.Eggs[eggId]
	local leaderstats = player:FindFirstChild("leaderstats")
	local coins = leaderstats and leaderstats:FindFirstChild("Coins")
	if not egg or not coins or not coins:IsA("IntValue") then
		return
	end
	local pets = petsOf(player)
	if #pets:GetChildren() >= PetConfig.MaxPets or coins.Value < egg.Cost then
		hatchResult:FireClient(player, nil, "Cannot hatch")
		return
	end

	coins.Value -= egg.Cost
	local pet = roll(egg.Pool)
	local entry = Instance.new("StringValue")
	entry.Name = pet.Name
	entry.Value = pet.Rarity
	entry.Parent = pets
	hatchResult:FireClient(player, pet.Name, pet.Rarity)
end

local function bindEgg(egg: Instance)
	local prompt = egg:FindFirstChildWhichIsA("ProximityPrompt", true)
	local eggId = egg:GetAttribute("EggId")
	if prompt and type(eggId) == "string" and not prompts[egg] then
		prompts[egg] = prompt.Triggered:Connect(function(player: Player)
			hatch(player, eggId)
		end)
	end
end

-- An egg that is put away and brought back must not charge twice for one press.
local function unbindEgg(egg: Instance)
	if prompts[egg] then
		prompts[egg]:Disconnect()
		prompts[egg] = nil
	end
end

local function lookUpPolicy(player: Player)
	local ok, info = pcall(PolicyService.GetPolicyInfoForPlayerAsync, PolicyService, player)
	if not ok then
		warn(`[HatchService] Policy lookup failed for {player.UserId}: {info}`)
	end
	if player.Parent == Players then
		policies[player] = if ok and not info.ArePaidRandomItemsRestricted then "allowed" else "blocked"
	end
end

Players.PlayerAdded:Connect(lookUpPolicy)
Players.PlayerRemoving:Connect(function(player: Player)
	policies[player] = nil
end)
for _, player in Players:GetPlayers() do
	task.spawn(lookUpPolicy, player)
end

CollectionService:GetInstanceAddedSignal(EGG_TAG):Connect(bindEgg)
CollectionService:GetInstanceRemovedSignal(EGG_TAG):Connect(unbindEgg)
for _, egg in CollectionService:GetTagged(EGG_TAG) do
	bindEgg(egg)
end
