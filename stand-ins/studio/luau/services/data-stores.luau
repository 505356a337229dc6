-- Saved data. It stays with the place over many games, as on Roblox's servers.

local classes = require("classes")
local instances = require("instances")
local json = require("json")
local types = require("types")

local state = instances.state

-- Values as JSON, by store and key.
local stores = {}

local MAX_LENGTH = 4194304

local function open(className)
	return function(_, name, scope)
		local store = instances.create(className)
		local key = `{name or "global"}/{scope or "global"}`
		stores[key] = stores[key] or {}
		state(store).entries = stores[key]
		return store
	end
end

local function read(self, key)
	local text = state(self).entries[types.expect(key, 1, "string")]
	return if text then json.decode(text) else nil
end

local function write(self, key, value)
	types.expect(key, 1, "string")
	if value == nil then
		error("104: Cannot store nil in data store.", 0)
	end
	local text = json.encode(value)
	if #text > MAX_LENGTH then
		error("105: Serialized value exceeds 4MB limit.", 0)
	end
	state(self).entries[key] = text
end

local methods = {
	GetAsync = read,
	SetAsync = write,
	RemoveAsync = function(self, key)
		local old = read(self, key)
		state(self).entries[key] = nil
		return old
	end,
	IncrementAsync = function(self, key, by)
		local value = (read(self, key) or 0) + (by or 1)
		write(self, key, value)
		return value
	end,
	UpdateAsync = function(self, key, change)
		local value = change(read(self, key))
		if value ~= nil then
			write(self, key, value)
		end
		return value
	end,
}

local ordered = table.clone(methods)

function ordered.GetSortedAsync(self, ascending, pageSize, least, most)
	local entries = {}
	for key in state(self).entries do
		local value = read(self, key)
		if (not least or value >= least) and (not most or value <= most) then
			table.insert(entries, { key = key, value = value })
		end
	end
	table.sort(entries, function(a, b)
		return if ascending then a.value < b.value else a.value > b.value
	end)
	local pages = instances.create("DataStorePages")
	state(pages).entries, state(pages).size, state(pages).at = entries, pageSize, 1
	return pages
end

-- Memory stores are maps that know less.
local map = table.clone(methods)
map.IncrementAsync = nil

local sortedMap = table.clone(map)

-- The entries in the order of their keys.
function sortedMap.GetRangeAsync(self, direction, count)
	local found = {}
	for key in state(self).entries do
		table.insert(found, { key = key, value = read(self, key) })
	end
	table.sort(found, function(a, b)
		return if direction.Name == "Ascending" then a.key < b.key else a.key > b.key
	end)
	return table.move(found, 1, math.min(count, #found), 1, {})
end

classes.describe({
	MemoryStoreService = {
		methods = { GetHashMap = open("MemoryStoreHashMap"), GetSortedMap = open("MemoryStoreSortedMap") },
	},
	MemoryStoreHashMap = { methods = map },
	MemoryStoreSortedMap = { methods = sortedMap },
	DataStoreService = {
		methods = {
			GetDataStore = open("DataStore"),
			GetGlobalDataStore = open("DataStore"),
			GetOrderedDataStore = open("OrderedDataStore"),
			GetRequestBudgetForRequestType = function()
				return 100
			end,
		},
	},
	DataStore = { methods = methods },
	OrderedDataStore = { methods = ordered },
	Pages = {
		read = {
			IsFinished = function(self)
				return state(self).at + state(self).size > #state(self).entries
			end,
		},
		methods = {
			GetCurrentPage = function(self)
				local own = state(self)
				return table.move(own.entries, own.at, math.min(own.at + own.size - 1, #own.entries), 1, {})
			end,
			AdvanceToNextPageAsync = function(self)
				state(self).at += state(self).size
			end,
		},
	},
})

return nil
