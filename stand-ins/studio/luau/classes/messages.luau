-- Events and functions by which scripts talk with each other, also across server and client.

local classes = require("classes")
local instances = require("instances")
local scheduler = require("scheduler")
local signal = require("signal")
local types = require("types")

-- What arrives on the other side: copies of tables, and the other side's own instances.
local function carried(value, far)
	if instances.is(value) then
		local state = instances.state(value)
		return if far == "Client" then state.twin else state.origin
	elseif type(value) == "table" and not types.isOwn(value) then
		local copy = {}
		for key, entry in value do
			copy[carried(key, far)] = carried(entry, far)
		end
		return copy
	elseif type(value) == "function" or type(value) == "thread" then
		return nil
	end
	return value
end

local function carryAll(far, ...)
	local list = table.pack(...)
	for index = 1, list.n do
		list[index] = carried(list[index], far)
	end
	return table.unpack(list, 1, list.n)
end

local function onlyOn(self, side, method)
	if instances.state(self).world.side ~= side then
		error(`{method} can only be called from the {string.lower(side)}`, 0)
	end
end

local function localPlayer(self)
	return instances.state(instances.state(self).world.localPlayer).origin
end

-- Runs the callback of a function on whichever side it stands, and waits for what it gives.
local function invoke(target, name, ...)
	while not instances.state(target)[name] do
		scheduler.sleep(0)
	end
	local handler = instances.state(target)[name]
	local caller, context = coroutine.running(), scheduler.context
	local results
	scheduler.spawn(handler.context, function(...)
		results = table.pack(pcall(handler.callback, ...))
		if coroutine.status(caller) == "suspended" then
			scheduler.defer(context, caller)
		end
	end, ...)
	if not results then
		coroutine.yield()
	end
	if not results[1] then
		error(results[2], 0)
	end
	return table.unpack(results, 2, results.n)
end

local function fireServer(self, ...)
	onlyOn(self, "Client", "FireServer")
	local far = instances.state(self).origin
	if far then
		signal.fire(instances.event(far, "OnServerEvent"), localPlayer(self), carryAll("Server", ...))
	end
end

local function fireClient(self, player, ...)
	onlyOn(self, "Server", "FireClient")
	if not instances.is(player) or not instances.isA(player, "Player") then
		error("FireClient: player argument must be a Player object", 0)
	end
	local far = instances.state(self).twin
	-- Only the player who pressed Play has a client.
	if far and player == localPlayer(far) then
		signal.fire(instances.event(far, "OnClientEvent"), carryAll("Client", ...))
	end
end

local function fireAllClients(self, ...)
	onlyOn(self, "Server", "FireAllClients")
	local far = instances.state(self).twin
	if far then
		signal.fire(instances.event(far, "OnClientEvent"), carryAll("Client", ...))
	end
end

local remoteEvent = {
	methods = { FireServer = fireServer, FireClient = fireClient, FireAllClients = fireAllClients },
}

classes.describe({
	RemoteEvent = remoteEvent,
	UnreliableRemoteEvent = remoteEvent,
	RemoteFunction = {
		methods = {
			InvokeServer = function(self, ...)
				onlyOn(self, "Client", "InvokeServer")
				local player = localPlayer(self)
				return carryAll("Client", invoke(instances.state(self).origin, "OnServerInvoke", player, carryAll("Server", ...)))
			end,
			InvokeClient = function(self, _, ...)
				onlyOn(self, "Server", "InvokeClient")
				return carryAll("Server", invoke(instances.state(self).twin, "OnClientInvoke", carryAll("Client", ...)))
			end,
		},
	},
	BindableEvent = {
		methods = {
			Fire = function(self, ...)
				instances.fire(self, "Event", ...)
			end,
		},
	},
	BindableFunction = {
		methods = {
			Invoke = function(self, ...)
				return invoke(self, "OnInvoke", ...)
			end,
		},
	},
})

return nil
