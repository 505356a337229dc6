-- Data models: the place as it is edited, and the server's and the client's copy of it while the game runs.

local classes = require("classes")
local console = require("console")
local enums = require("values/enums")
local instances = require("instances")
local joints = require("joints")

local worlds = {}

-- Properties that say where a part is and whether it stays there.
local PART_PLACE = { Fills = true, CFrame = true, Size = true, Shape = true, Anchored = true, AssemblyLinearVelocity = true }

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
		-- What LogService tells of its own side, however full the Output window is.
		log = {},
		partRevision = 0,
		-- Parts that changed since somebody last looked: where they are, and whether they fall.
		moved = {},
		stirred = {},
		humanoids = {},
		guiRevision = 0,
		-- Seconds since it began, and the tweens that play.
		time = 0,
		tweens = {},
		-- Callbacks that the game wants to hear before it ends.
		closing = {},
	}, World)
	-- Studio's own doings in this data model.
	world.context = { world = world, plugin = true }
	world.game = if source then source else instances.create("DataModel")
	instances.each(world.game, function(instance)
		instances.state(instance).world = world
		world:countChange(instance)
	end)
	-- A client finds the containers that stay on the server, too, with nothing in them.
	for _, name in SERVICES do
		world:service(name)
	end
	return world
end

local function findService(world, className)
	for _, child in instances.children(world.game) do
		if instances.state(child).class.name == className then
			return child
		end
	end
	return nil
end

-- The service of this class, made when it is first asked for.
function World:service(className: string): any
	local known = findService(self, className)
	if known then
		return known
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

-- What is worked out from parts or from screens holds until one of these counts changes.
function World:countChange(instance: any, name: string?)
	local ancestors = instances.state(instance).class.ancestors
	if ancestors.BasePart then
		if not name or PART_PLACE[name] then
			self.partRevision += 1
			self.moved[instance] = true
			self.stirred[instance] = self.side == "Server" or nil
		end
	elseif ancestors.Humanoid then
		self.humanoids[instance] = true
	elseif ancestors.GuiBase or ancestors.UIBase then
		self.guiRevision += 1
	elseif ancestors.JointInstance or ancestors.WeldConstraint then
		joints.note(instance)
	end
end

function World:propertyChanged(instance: any, name: string)
	self:countChange(instance, name)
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
	instances.fire(self:service("CollectionService"), `{if present then "added" else "removed"} {tag}`, instance)
	if self.mirror then
		self.mirror:tagChanged(instance, tag, present)
	end
end

function World:instanceEntered(instance: any)
	self:countChange(instance)
	for tag in instances.state(instance).tags or {} do
		instances.fire(self:service("CollectionService"), `added {tag}`, instance)
	end
end

function World:instanceLeft(instance: any)
	self:countChange(instance)
	self.humanoids[instance] = nil
	joints.forget(instance)
	for tag in instances.state(instance).tags or {} do
		instances.fire(self:service("CollectionService"), `removed {tag}`, instance)
	end
end

-- Scripts may listen to what comes to the Output window, and to what fails.
function World:report(kind: string, text: string, trace: string?, script: any?)
	table.insert(self.log, { message = text, messageType = enums.MessageType[kind], timestamp = os.time() })
	local log, context = findService(self, "LogService"), findService(self, "ScriptContext")
	if log then
		instances.fire(log, "MessageOut", text, enums.MessageType[kind])
	end
	if context and trace then
		instances.fire(context, "Error", text, trace, script)
	end
end

function World:close()
	self.closed = true
end

return worlds
