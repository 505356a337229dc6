-- The door between the open place and the program around it: one request in, one answer out.

local assets = require("assets")
local classes = require("classes")
local instances = require("instances")
local json = require("json")
local scheduler = require("scheduler")
local scripts = require("scripts")
local console = require("console")
local control = require("control")
local creation = require("creation")
local frames = require("frames")
local picture = require("picture")
local play = require("play")
local environment = require("environment")
local explorer = require("explorer")
local worlds = require("worlds")
local types = require("types")

for _, family in require("families") do
	require(family)
end
require("bodies")
-- A family that describes what Roblox does not have fails here, not in the middle of a game.
classes.readDescribed()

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
	if ask.isClockStopped then
		scheduler.stopClock()
	end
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

local function describe(value: any): string
	return if instances.is(value) then instances.fullName(value) else tostring(value)
end

-- Returned values as text: tables as JSON, anything else as `tostring` has it.
local function returnedText(results: any): string
	for index = 1, results.n do
		local value = results[index]
		results[index] = if type(value) == "table" and not types.isOwn(value) then json.encode(value, false, describe) else tostring(value)
	end
	return table.concat(results, ", ")
end

function requests.run(ask, chunk)
	local target = world(ask.side)
	scheduler.spawn(target.context, function()
		local results = table.pack(pcall(scripts.bind(chunk, environment.create(target))))
		if results[1] then
			table.remove(results, 1)
			results.n -= 1
			local isString = results.n == 1 and type(results[1]) == "string"
			table.insert(finished, { id = ask.id, text = returnedText(results), isString = isString })
		else
			table.insert(finished, { id = ask.id, problem = console.problem(results[2]) })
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

-- Whether it started: a running game stays as it is.
function requests.startServer()
	if place.worlds.Server then
		return false
	end
	place.worlds.Server = play.startServer(place.worlds.Edit)
	return true
end

function requests.startClient()
	place.worlds.Client = play.startClient(place.worlds.Server)
end

function requests.picture(ask)
	return picture.of(world(ask.side), ask)
end

function requests.searchAssets(ask)
	return assets.search(ask)
end

function requests.insertAsset(ask)
	local parent = explorer.find(world("Edit").game, ask.parentPath) or error(`Parent not found: {ask.parentPath}`, 0)
	local inserted = assets.insert(parent, ask.id, ask.name)
	return { { fullPath = instances.fullName(inserted), className = instances.state(inserted).class.name } }
end

function requests.create(ask)
	return creation[ask.what](world("Edit"), ask)
end

function requests.input(ask)
	control.press(world("Client"), ask)
end

function requests.navigate(ask)
	local client = world("Client")
	scheduler.spawn(client.context, function()
		local fine, result = pcall(control.walk, client, ask)
		table.insert(finished, if fine then { id = ask.id, text = result } else { id = ask.id, problem = tostring(result) })
	end)
end

function requests.stop()
	if place.worlds.Server then
		play.stop(place.worlds.Server, place.worlds.Client)
		place.worlds.Server, place.worlds.Client = nil, nil
	end
end

function requests.step() end

local lastFrame = scheduler.now()

-- Wakes who slept long enough, and runs a frame when one is due.
local function moveOn()
	local passed = scheduler.now() - lastFrame
	scheduler.wakeSleepers()
	if passed < frames.SECONDS then
		return
	end
	lastFrame = scheduler.now()
	for _, side in place.sides() do
		if frames.needed(place.worlds[side]) then
			frames.run(place.worlds[side], passed)
		end
	end
end

-- Lets time pass at once, with everything that happens in it.
function requests.advance(ask)
	for _ = 1, math.ceil(ask.seconds / frames.SECONDS) do
		scheduler.advance(frames.SECONDS)
		moveOn()
	end
end

-- Seconds until something has to happen here, if anything has.
local function nextMove(): number?
	if scheduler.isClockStopped() then
		return nil
	end
	for _, side in place.sides() do
		if frames.needed(place.worlds[side]) then
			return math.max(frames.SECONDS - (scheduler.now() - lastFrame), 0)
		end
	end
	return scheduler.nextWake()
end

-- Takes a request as JSON and, for some, a compiled text.
return function(text: string, chunk: any): string
	local ask = json.decode(text)
	local answer = {}
	moveOn()
	local asked = place.worlds[ask.side or "Edit"]
	scheduler.context = asked and asked.context
	local fine, result = pcall(requests[ask.kind], ask, chunk)
	scheduler.context = nil
	scheduler.settle()
	if fine then
		answer.result = result
	else
		answer.problem = tostring(result)
	end
	answer.finished, finished = finished, {}
	answer.wanted, scripts.wanted = scripts.wanted, {}
	answer.wakeIn = nextMove()
	return json.encode(answer, true)
end
