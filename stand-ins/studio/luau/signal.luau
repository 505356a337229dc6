-- Events. Handlers run once the code that fired the event comes to a pause, as new places have it.

local types = require("types")
local scheduler = require("scheduler")
local sides = require("sides")

local signal = {}

local signalMeta = types.name({}, "RBXScriptSignal")
local connectionMeta = types.name({}, "RBXScriptConnection")

-- Handlers and their order, which a script must not reach.
local inside = setmetatable({}, { __mode = "k" })

-- With `keeps`, what is fired before anybody listens waits for the first who does. With `sideRule`, only one side
-- of the game may listen.
function signal.new(name: string, keeps: boolean?, sideRule: sides.Rule?): any
	local event = setmetatable({}, signalMeta)
	inside[event] = { name = name, connections = {}, kept = if keeps then {} else nil, sideRule = sideRule }
	return event
end

function signalMeta.__tostring(event)
	return `Signal {inside[event].name}`
end

local connectionMethods = {}

function connectionMethods.Disconnect(connection)
	local record = inside[connection]
	record.connected = false
	local found = table.find(record.list, record)
	if found then
		table.remove(record.list, found)
	end
end
connectionMethods.disconnect = connectionMethods.Disconnect

function connectionMeta.__index(connection, key)
	if key == "Connected" then
		return inside[connection].connected
	end
	return connectionMethods[key] or error(`{key} is not a valid member of RBXScriptConnection`, 0)
end

function connectionMeta.__tostring()
	return "Connection"
end

local function listen(event, callback, once)
	local own = inside[event]
	sides.check(own.sideRule)
	local record = {
		connected = true,
		callback = callback,
		once = once,
		context = scheduler.context,
		list = own.connections,
	}
	table.insert(own.connections, record)
	local kept = own.kept
	own.kept = nil
	for _, values in kept or {} do
		signal.fire(event, table.unpack(values, 1, values.n))
	end
	return record
end

local function connect(event, callback, once)
	if type(callback) ~= "function" then
		error("Attempt to connect failed: Passed value is not a function", 0)
	end
	local connection = setmetatable({}, connectionMeta)
	inside[connection] = listen(event, callback, once)
	return connection
end

local signalMethods = {
	Connect = function(event, callback)
		return connect(event, callback, false)
	end,
	Once = function(event, callback)
		return connect(event, callback, true)
	end,
	Wait = function(event)
		listen(event, coroutine.running(), true)
		return coroutine.yield()
	end,
}
signalMethods.ConnectParallel = signalMethods.Connect
signalMethods.connect = signalMethods.Connect
signalMethods.wait = signalMethods.Wait

function signalMeta.__index(event, key)
	return signalMethods[key] or error(`{key} is not a valid member of RBXScriptSignal`, 0)
end

function signal.fire(event: any, ...: any)
	if inside[event].kept then
		table.insert(inside[event].kept, table.pack(...))
		return
	end
	for _, record in table.clone(inside[event].connections) do
		if record.once then
			table.remove(record.list, table.find(record.list, record))
		end
		scheduler.defer(record.context, record.callback, function()
			local wanted = record.connected
			record.connected = wanted and not record.once
			return wanted
		end, ...)
	end
end

function signal.hasListeners(event: any): boolean
	for _, record in inside[event].connections do
		if not record.context.world.closed then
			return true
		end
	end
	return false
end

function signal.disconnectAll(event: any)
	for _, record in inside[event].connections do
		record.connected = false
	end
	table.clear(inside[event].connections)
end

return signal
