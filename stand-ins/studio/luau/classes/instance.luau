-- What every instance can do.

local types = require("types")
local classes = require("classes")
local instances = require("instances")
local layout = require("layout")
local scheduler = require("scheduler")

local methods = {}

function methods.IsA(self, className)
	return instances.isA(self, types.expect(className, 1, "string"))
end

function methods.GetPropertyChangedSignal(self, name)
	local member = instances.state(self).class.members[types.expect(name, 1, "string")]
	if not member or member.kind ~= "property" then
		error(`{name} is not a valid property name.`, 0)
	end
	if member.read and instances.isA(self, "GuiBase2d") or instances.isA(self, "UILayout") then
		layout.watch(self, name)
	end
	return instances.event(self, `property {name}`)
end

function methods.GetFullName(self)
	return instances.fullName(self)
end

local debugIds = setmetatable({}, { __mode = "k" })
local lastDebugId = 0

function methods.GetDebugId(self)
	if not debugIds[self] then
		lastDebugId += 1
		debugIds[self] = `0_{lastDebugId}`
	end
	return debugIds[self]
end

function methods.Clone(self)
	return instances.copy(self)
end

function methods.Destroy(self)
	instances.destroy(self)
end

function methods.ClearAllChildren(self)
	for _, child in table.clone(instances.children(self)) do
		instances.destroy(child)
	end
end

-- Finding --------------------------------------------------------------------

function methods.GetChildren(self)
	return table.clone(instances.children(self))
end

function methods.GetDescendants(self)
	local found = {}
	local function collect(instance)
		for _, child in instances.children(instance) do
			table.insert(found, child)
			collect(child)
		end
	end
	collect(self)
	return found
end

-- The first below `self` that fits, breadth first.
local function search(self, recursive, fits)
	local level = instances.children(self)
	while #level > 0 do
		local below = {}
		for _, child in level do
			if fits(child) then
				return child
			end
			if recursive then
				table.move(instances.children(child), 1, #instances.children(child), #below + 1, below)
			end
		end
		level = below
	end
	return nil
end

local function isNamed(name)
	return function(instance)
		return instances.nameOf(instance) == name
	end
end

local function isOfClass(className)
	return function(instance)
		return instances.state(instance).class.name == className
	end
end

local function isWhich(className)
	return function(instance)
		return instances.isA(instance, className)
	end
end

function methods.FindFirstChild(self, name, recursive)
	types.expect(name, 1, "string")
	return if recursive then search(self, true, isNamed(name)) else instances.findChild(self, name)
end

function methods.FindFirstDescendant(self, name)
	return search(self, true, isNamed(types.expect(name, 1, "string")))
end

function methods.FindFirstChildOfClass(self, className)
	return search(self, false, isOfClass(types.expect(className, 1, "string")))
end

function methods.FindFirstChildWhichIsA(self, className, recursive)
	return search(self, recursive, isWhich(types.expect(className, 1, "string")))
end

local function climb(self, fits)
	local current = instances.state(self).parent
	while current and not fits(current) do
		current = instances.state(current).parent
	end
	return current
end

function methods.FindFirstAncestor(self, name)
	return climb(self, isNamed(types.expect(name, 1, "string")))
end

function methods.FindFirstAncestorOfClass(self, className)
	return climb(self, isOfClass(types.expect(className, 1, "string")))
end

function methods.FindFirstAncestorWhichIsA(self, className)
	return climb(self, isWhich(types.expect(className, 1, "string")))
end

function methods.IsAncestorOf(self, other)
	return instances.isInside(types.expect(other, 1, "Instance"), self)
end

function methods.IsDescendantOf(self, other)
	return other == nil or instances.isInside(self, other)
end

local PATIENCE_SECONDS = 5

function methods.WaitForChild(self, name, timeout)
	types.expect(name, 1, "string")
	local child = instances.findChild(self, name)
	local started = scheduler.now()
	local warned = timeout ~= nil
	while not child do
		local waited = scheduler.now() - started
		if timeout and waited >= timeout then
			return nil
		elseif not warned and waited >= PATIENCE_SECONDS then
			warned = true
			scheduler.context.world.console:warn(`Infinite yield possible on '{instances.fullName(self)}:WaitForChild("{name}")'`)
		end
		scheduler.sleep(0)
		child = instances.findChild(self, name)
	end
	return child
end

-- Attributes and tags --------------------------------------------------------

-- stylua: ignore
local ATTRIBUTE_TYPES = {
	string = true, boolean = true, number = true, UDim = true, UDim2 = true, BrickColor = true, Color3 = true,
	Vector2 = true, Vector3 = true, CFrame = true, NumberSequence = true, ColorSequence = true, NumberRange = true,
	Rect = true, Font = true, EnumItem = true,
}

function methods.SetAttribute(self, name, value)
	name = types.expect(name, 1, "string")
	if not string.match(name, "^[%w_%.%-/]+$") or #name > 100 then
		error(`Attribute name '{name}' is invalid`, 0)
	elseif string.sub(name, 1, 3) == "RBX" then
		error(`Attribute name '{name}' is invalid: names that begin with RBX are reserved`, 0)
	elseif value ~= nil and not ATTRIBUTE_TYPES[types.of(value)] then
		error(`{types.of(value)} is not a supported attribute type`, 0)
	end
	local state = instances.state(self)
	state.attributes = state.attributes or {}
	if state.attributes[name] == value then
		return
	end
	state.attributes[name] = value
	instances.fire(self, "AttributeChanged", name)
	instances.fire(self, `attribute {name}`)
	if state.world then
		state.world:attributeChanged(self, name)
	end
end

function methods.GetAttribute(self, name)
	local attributes = instances.state(self).attributes
	return attributes and attributes[types.expect(name, 1, "string")]
end

function methods.GetAttributes(self)
	return table.clone(instances.state(self).attributes or {})
end

function methods.GetAttributeChangedSignal(self, name)
	return instances.event(self, `attribute {types.expect(name, 1, "string")}`)
end

local function setTag(self, tag, present)
	types.expect(tag, 1, "string")
	local state = instances.state(self)
	state.tags = state.tags or {}
	if (state.tags[tag] == true) ~= present then
		state.tags[tag] = present or nil
		if state.world then
			state.world:tagChanged(self, tag, present)
		end
	end
end

function methods.AddTag(self, tag)
	setTag(self, tag, true)
end

function methods.RemoveTag(self, tag)
	setTag(self, tag, false)
end

function methods.HasTag(self, tag)
	local tags = instances.state(self).tags
	return tags ~= nil and tags[tag] == true
end

function methods.GetTags(self)
	local list = {}
	for tag in instances.state(self).tags or {} do
		table.insert(list, tag)
	end
	table.sort(list)
	return list
end

classes.describe({
	Object = {
		methods = { IsA = methods.IsA, GetPropertyChangedSignal = methods.GetPropertyChangedSignal },
		read = {
			ClassName = function(self)
				return instances.state(self).class.name
			end,
		},
	},
	Instance = {
		defaults = { Archivable = true },
		methods = methods,
		read = {
			Name = instances.nameOf,
			Parent = function(self)
				return instances.state(self).parent
			end,
		},
		write = { Parent = instances.setParent },
	},
})

return nil
