-- Owns the order of each player's items. Clients send slot numbers and get snapshots back.

local Players = game:GetService("Players")
local ReplicatedStorage = game:GetService("ReplicatedStorage")

local SLOT_COUNT = 20
local MOVE_COOLDOWN = 0.1
-- Not nil: a list with holes does not survive a remote.
local EMPTY = ""

local function findOrCreate(parent: Instance, name: string, className: string): Instance
	local instance = parent:FindFirstChild(name) or Instance.new(className)
	instance.Name = name
	instance.Parent = parent
	return instance
end

local remotes = findOrCreate(ReplicatedStorage, "Remotes", "Folder")
local inventoryMove = findOrCreate(remotes, "InventoryMove", "RemoteEvent") :: RemoteEvent
local inventorySync = findOrCreate(remotes, "InventorySync", "RemoteEvent") :: RemoteEvent
local inventoryGet = findOrCreate(remotes, "InventoryGet", "RemoteFunction") :: RemoteFunction

local inventories: { [Player]: { string } } = {}
local lastMoveAt: { [Player]: number } = {}

local function snapshot(player: Player): { string }
	if not inventories[player] then
		-- Starter items, in place of saved data.
		local slots = table.create(SLOT_COUNT, EMPTY)
		slots[1], slots[2] = "sword", "potion"
		inventories[player] = slots
	end
	return table.clone(inventories[player])
end

-- NaN fails every one of these comparisons.
local function isSlot(value: any): boolean
	return type(value) == "number" and value % 1 == 0 and value >= 1 and value <= SLOT_COUNT
end

local function tryMove(player: Player, from: any, to: any)
	local slots = inventories[player]
	local now = os.clock()
	if not slots or now - (lastMoveAt[player] or -math.huge) < MOVE_COOLDOWN then
		return
	end
	if not isSlot(from) or not isSlot(to) or from == to or slots[from] == EMPTY then
		return
	end
	lastMoveAt[player] = now
	slots[from], slots[to] = slots[to], slots[from]
end

inventoryGet.OnServerInvoke = snapshot

inventoryMove.OnServerEvent:Connect(function(player: Player, from: any, to: any)
	tryMove(player, from, to)
	inventorySync:FireClient(player, snapshot(player))
end)

Players.PlayerRemoving:Connect(function(player: Player)
	inventories[player] = nil
	lastMoveAt[player] = nil
end)
