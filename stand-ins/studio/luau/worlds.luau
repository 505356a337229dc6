-- Data models: the place as it is edited, and the server's and the client's copy of it while the game runs.

local classes = require("classes")
local console = require("console")
local instances = require("instances")

local worlds = {}

local World = {}
World.__index = World

-- What a new place holds, in Explorer's order.
local SERVICES = {
	"Workspace",
	"Players",
	"Lighting",
	"MaterialService",
	"ReplicatedFirst",
	"ReplicatedStorage",
	"ServerScriptService",
	"ServerStorage",
	"StarterGui",
	"StarterPack",
	"StarterPlayer",
	"Teams",
	"SoundService",
	"Chat",
	"TextChatService",
	"RunService",
	"HttpService",
	"TweenService",
	"UserInputService",
	"ContextActionService",
	"GuiService",
	"CollectionService",
	"CoreGui",
}

function worlds.create(side: "Edit" | "Server" | "Client", source: any?): any
	local world = setmetatable({
		side = side,
		console = console,
		closed = false,
		-- What the `shared` and `_G` tables of its scripts hold.
		shared = {},
		globals = {},
		-- Counts changes, so that others can tell whether something they worked out still holds.
		revision = 0,
		-- Callbacks that the game wants to hear before it ends.
		closing = {},
	}, World)
	world.game = if source then source else instances.create("DataModel")
	instances.each(world.game, function(instance)
		instances.state(instance).world = world
	end)
	if not source then
		for _, name in SERVICES do
			world:service(name)
		end
	end
	return world
end

-- The service of this class, made when it is first asked for.
function World:service(className: string): any
	for _, child in instances.children(self.game) do
		if instances.state(child).class.name == className then
			return child
		end
	end
	local class = classes.get(className)
	if not class or not class.service then
		return nil
	end
	local service = instances.create(className)
	instances.setParent(service, self.game)
	instances.state(service).locked = true
	return service
end

function World:propertyChanged(instance: any, name: string)
	self.revision += 1
	if self.mirror then
		self.mirror:propertyChanged(instance, name)
	end
end

function World:attributeChanged(instance: any, name: string)
	if self.mirror then
		self.mirror:attributeChanged(instance, name)
	end
end

function World:tagChanged(instance: any, tag: string, present: boolean)
	if self.mirror then
		self.mirror:tagChanged(instance, tag, present)
	end
end

function World:instanceEntered(instance: any)
	self.revision += 1
	if self.mirror then
		self.mirror:instanceEntered(instance)
	end
end

function World:instanceLeft(instance: any)
	self.revision += 1
	if self.mirror then
		self.mirror:instanceLeft(instance)
	end
end

function World:close()
	self.closed = true
end

return worlds
