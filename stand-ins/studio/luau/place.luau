-- The door between the open place and the program around it: one request in, one answer out.

local instances = require("instances")
local json = require("json")
local scheduler = require("scheduler")
local scripts = require("scripts")
local console = require("console")
local environment = require("environment")
local explorer = require("explorer")
local worlds = require("worlds")
local types = require("types")

require("classes/instance")
require("classes/data-model")
require("classes/scripts")

local place = { worlds = {} }

-- Answers of code that ran: { id, text } or { id, problem }.
local finished = {}

local requests = {}

function requests.open(ask)
	local world = worlds.create("Edit")
	place.worlds.Edit = world
	instances.set(world.game, "Name", ask.name)
	instances.set(world.game, "PlaceId", ask.placeId)
	instances.set(world.game, "GameId", ask.gameId)
	scheduler.limit = ask.scriptSeconds
end

local function world(side: string): any
	return place.worlds[side]
		or error(`The {side} DataModel is not available. Available DataModels: {table.concat(place.sides(), ", ")}`, 0)
end

function place.sides(): { string }
	local sides = {}
	for _, side in { "Edit", "Server", "Client" } do
		if place.worlds[side] then
			table.insert(sides, side)
		end
	end
	return sides
end

-- Returned values as text: tables as JSON, anything else as `tostring` has it.
local function returnedText(results: any): string
	for index = 1, results.n do
		local value = results[index]
		results[index] = if type(value) == "table" and not types.isOwn(value) then json.encode(value) else tostring(value)
	end
	return table.concat(results, ", ")
end

function requests.run(ask, chunk)
	local target = world(ask.side)
	scheduler.spawn({ world = target, plugin = true }, function()
		local results = table.pack(pcall(scripts.bind(chunk, environment.create(target))))
		if results[1] then
			table.remove(results, 1)
			results.n -= 1
			local isString = results.n == 1 and type(results[1]) == "string"
			table.insert(finished, { id = ask.id, text = returnedText(results), isString = isString })
		else
			table.insert(finished, { id = ask.id, problem = console.text(results[2]) })
		end
	end)
end

function requests.compiled(ask, chunk)
	scripts.deliver(ask.id, chunk, ask.problem)
end

function requests.search(ask)
	return explorer.search(world(ask.side).game, ask)
end

function requests.inspect(ask)
	return explorer.inspect(world(ask.side).game, ask.path)
end

function requests.scripts(ask)
	return explorer.scripts(world(ask.side).game)
end

function requests.grep(ask)
	return explorer.grep(world(ask.side).game, ask.query, ask.most)
end

function requests.readScript(ask)
	return explorer.readScript(world(ask.side).game, ask.path)
end

function requests.writeScript(ask)
	explorer.writeScript(world(ask.side).game, ask.path, ask.source, ask.className)
end

function requests.console()
	return table.concat(console.lines, "\n")
end

function requests.sides()
	return place.sides()
end

function requests.step() end

function requests.advance(ask)
	scheduler.advance(ask.seconds)
end

-- Takes a request as JSON and, for some, a compiled text.
return function(text: string, chunk: any): string
	local ask = json.decode(text)
	local answer = {}
	scheduler.wakeSleepers()
	local fine, result = pcall(requests[ask.kind], ask, chunk)
	scheduler.settle()
	if fine then
		answer.result = result
	else
		answer.problem = tostring(result)
	end
	answer.finished, finished = finished, {}
	answer.wanted, scripts.wanted = scripts.wanted, {}
	answer.wakeIn = scheduler.nextWake()
	return json.encode(answer, true)
end
