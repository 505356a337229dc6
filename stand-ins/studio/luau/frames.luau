-- What happens in a data model frame by frame.

local backend = require("backend")
local instances = require("instances")
local scheduler = require("scheduler")

local frames = {
	-- Runs what is bound to the drawing of a client's frame, which comes before the events: (world, seconds) -> ().
	draw = nil :: any,
}

-- Each entry moves something on: { needed = (world) -> boolean, step = (world, seconds) -> () }. They run in this order.
local stages = {}

function frames.add(needed: (any) -> boolean, step: (any, number) -> ())
	table.insert(stages, { needed = needed, step = step })
end

-- The frame's events, in the order in which Roblox fires them.
local DRAWING = { "PreRender", "RenderStepped" }
local BEFORE = { "PreAnimation", "PreSimulation" }
local AFTER = { "PostSimulation", "Heartbeat" }

local function fire(world, names, seconds)
	local service = world:service("RunService")
	for _, name in names do
		instances.fire(service, name, seconds)
	end
	scheduler.settle()
end

function frames.needed(world: any): boolean
	if world.renderSteps and #world.renderSteps > 0 then
		return true
	end
	local service = world:service("RunService")
	for _, names in { DRAWING, BEFORE, AFTER, { "Stepped" } } do
		for _, name in names do
			if instances.hasListeners(service, name) then
				return true
			end
		end
	end
	for _, stage in stages do
		if stage.needed(world) then
			return true
		end
	end
	return false
end

function frames.run(world: any, seconds: number)
	world.time += seconds
	scheduler.context = world.context
	-- A covered window draws nothing, and the game goes on.
	if world.side ~= "Server" and not backend.isCovered then
		frames.draw(world, seconds)
		fire(world, DRAWING, seconds)
	end
	fire(world, BEFORE, seconds)
	instances.fire(world:service("RunService"), "Stepped", world.time, seconds)
	for _, stage in stages do
		if stage.needed(world) then
			stage.step(world, seconds)
			scheduler.settle()
		end
	end
	fire(world, AFTER, seconds)
	scheduler.context = nil
end

return frames
