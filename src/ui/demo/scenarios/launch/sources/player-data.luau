local Players = game:GetService("Players")
local store = game:GetService("DataStoreService"):GetDataStore("PlayerData_v1")

local PlayerData = {}
local records = {}

local function showCoins(player)
	player.leaderstats.Coins.Value = records[player].coins
end

local function load(player)
	local ok, saved = pcall(store.GetAsync, store, tostring(player.UserId))
	if not ok then
		-- Playing on with defaults would overwrite the saved record.
		player:Kick("Your data could not be loaded. Please join again.")
		return
	end
	if not player.Parent then
		return
	end
	records[player] = saved or { coins = 0, lastDaily = 0, owned = {} }

	local leaderstats = Instance.new("Folder")
	leaderstats.Name = "leaderstats"
	local coins = Instance.new("IntValue")
	coins.Name = "Coins"
	coins.Parent = leaderstats
	leaderstats.Parent = player
	showCoins(player)
end

local function save(player)
	local record = records[player]
	if not record then
		return
	end
	local ok, problem = pcall(store.SetAsync, store, tostring(player.UserId), record)
	if not ok then
		warn(`[PlayerData] {player.Name} was not saved: {problem}`)
	end
end

-- Returns a copy. Use Update to change a record.
function PlayerData.Get(player)
	local record = records[player]
	return record and table.clone(record)
end

function PlayerData.Update(player, change)
	local record = records[player]
	if record then
		change(record)
		showCoins(player)
	end
end

Players.PlayerAdded:Connect(load)
for _, player in Players:GetPlayers() do
	task.spawn(load, player)
end

Players.PlayerRemoving:Connect(function(player)
	save(player)
	records[player] = nil
end)

game:BindToClose(function()
	for player in records do
		save(player)
	end
end)

return PlayerData
