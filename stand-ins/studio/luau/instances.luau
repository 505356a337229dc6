-- Instances: their members, their place in the tree, and what happens when either changes.

local types = require("types")
local classes = require("classes")
local scheduler = require("scheduler")
local sides = require("sides")
local signal = require("signal")

local instances = {}

-- Where an instance keeps what belongs to it. Property values stand there under their own (capital) names, everything
-- else in small letters: class, parent, children, attributes, tags, signals, world, locked, twin.
local STATE = table.freeze({})

local metatable = types.name({}, "Instance")

function instances.is(value: any): boolean
	return type(value) == "table" and getmetatable(value) == metatable
end

function instances.state(instance: any): any
	return instance[STATE]
end

function instances.create(className: string): any
	local class = classes.get(className)
	local instance = setmetatable({ [STATE] = { class = class } }, metatable)
	for _, created in class.created do
		created(instance)
	end
	return instance
end

function instances.isA(instance: any, className: string): boolean
	return instance[STATE].class.ancestors[className] == true
end

function instances.children(instance: any): { any }
	return instance[STATE].children or {}
end

-- The instance and all below it, parents first.
function instances.each(instance: any, visit: (any) -> ())
	visit(instance)
	for _, child in instance[STATE].children or {} do
		instances.each(child, visit)
	end
end

function instances.nameOf(instance: any): string
	local state = instance[STATE]
	return state.Name or state.class.name
end

function instances.fullName(instance: any): string
	local names = {}
	local current = instance
	while current and not instances.isA(current, "DataModel") do
		table.insert(names, 1, instances.nameOf(current))
		current = current[STATE].parent
	end
	return if #names == 0 then instances.nameOf(instance) else table.concat(names, ".")
end

function instances.findChild(instance: any, name: string): any
	-- A place may hold many thousands side by side, so this asks no other function.
	for _, child in instance[STATE].children or {} do
		local state = child[STATE]
		if (state.Name or state.class.name) == name then
			return child
		end
	end
	return nil
end

-- Events ---------------------------------------------------------------------

function instances.event(instance: any, name: string): any
	local state = instance[STATE]
	state.signals = state.signals or {}
	-- What comes from the other side waits for its first listener.
	local keeps = name == "OnServerEvent" or name == "OnClientEvent"
	local member = state.class.members[name]
	state.signals[name] = state.signals[name] or signal.new(name, keeps, member and member.sideRule)
	return state.signals[name]
end

function instances.fire(instance: any, name: string, ...: any)
	local signals = instance[STATE].signals
	if signals and signals[name] then
		signal.fire(signals[name], ...)
	end
end

function instances.hasListeners(instance: any, name: string): boolean
	local signals = instance[STATE].signals
	return signals ~= nil and signals[name] ~= nil and signal.hasListeners(signals[name])
end

-- Properties -----------------------------------------------------------------

function instances.get(instance: any, name: string): any
	local state = instance[STATE]
	local value = state[name]
	if value == nil then
		local member = state.class.members[name]
		return member and member.default
	end
	return value
end

-- Tells everybody who watches this property.
function instances.announce(instance: any, name: string)
	local state = instance[STATE]
	if state.signals then
		instances.fire(instance, "Changed", if instances.isA(instance, "ValueBase") then instance.Value else name)
		instances.fire(instance, `property {name}`)
	end
	if state.world then
		state.world:propertyChanged(instance, name)
	end
end

function instances.set(instance: any, name: string, value: any)
	local state = instance[STATE]
	local old = instances.get(instance, name)
	if old == value then
		return
	end
	state[name] = value
	local member = state.class.members[name]
	if member and member.changed then
		member.changed(instance, value, old)
	end
	instances.announce(instance, name)
end

local function describe(instance: any): string
	return `{instance[STATE].class.name} "{instances.fullName(instance)}"`
end

-- Takes a member or a class.
local function checkAccess(subject: any)
	if subject.pluginsOnly and not scheduler.context.plugin then
		error(`The current thread cannot access '{subject.name}' (lacking capability Plugin)`, 0)
	end
end

function metatable.__index(instance, key)
	local state = instance[STATE]
	local member = state.class.members[key]
	if state.class.pluginsOnly then
		checkAccess(state.class)
	end
	if not member then
		return (state.children and instances.findChild(instance, key))
			or error(`{key} is not a valid member of {describe(instance)}`, 0)
	elseif member.pluginsOnly then
		checkAccess(member)
	end
	if member.kind == "method" then
		return member.call
	elseif member.kind == "event" then
		return instances.event(instance, key)
	elseif member.kind == "callback" then
		error(`{key} is a callback member of {state.class.name}; you can only set the callback value, get is not available`, 0)
	elseif member.read then
		return member.read(instance)
	end
	local value = state[key]
	if value == nil then
		return member.default
	end
	return value
end

function metatable.__newindex(instance, key, value)
	local state = instance[STATE]
	local member = state.class.members[key]
	if not member or member.kind == "event" or member.kind == "method" then
		error(`{key} is not a valid member of {describe(instance)}`, 0)
	end
	checkAccess(state.class)
	checkAccess(member)
	if key == "Parent" and instances.is(value) then
		checkAccess(value[STATE].class)
	end
	if member.kind == "callback" then
		sides.check(member.sideRule)
		state[key] = value and { callback = value, context = scheduler.context }
		if member.changed then
			member.changed(instance, value, nil)
		end
		return
	end
	local plugin = scheduler.context.plugin
	if member.writer == "none" or member.writer == "plugins" and not plugin then
		error(`Unable to assign property {key}. Property is read only`, 0)
	end
	local fitting = classes.convert(member, value)
	if member.write then
		member.write(instance, fitting)
	else
		instances.set(instance, key, fitting)
	end
end

function metatable.__tostring(instance)
	return instances.nameOf(instance)
end

-- The tree -------------------------------------------------------------------

-- Lets a subtree arrive in a data model, leave it, or find its new place there.
local function settleIn(instance: any, world: any)
	local state = instance[STATE]
	local former = state.world
	if former ~= world then
		if former then
			for _, left in state.class.left do
				left(instance)
			end
			former:instanceLeft(instance)
		end
		state.world = world
		if world then
			world:instanceEntered(instance)
			for _, entered in state.class.entered do
				entered(instance)
			end
		end
	elseif world then
		for _, moved in state.class.moved do
			moved(instance)
		end
	end
	for _, child in state.children or {} do
		settleIn(child, world)
	end
end

function instances.isInside(instance: any, ancestor: any): boolean
	local current = instance[STATE].parent
	while current do
		if current == ancestor then
			return true
		end
		current = current[STATE].parent
	end
	return false
end

-- Tells those above who want to hear of it of each member of the subtree.
local function announceAbove(from: any, name: string, subtree: any)
	local current = from
	while current do
		local signals = current[STATE].signals
		if signals and signals[name] then
			local event = signals[name]
			instances.each(subtree, function(member)
				signal.fire(event, member)
			end)
		end
		current = current[STATE].parent
	end
end

local function announceAncestry(instance: any, subject: any, parent: any)
	local state = instance[STATE]
	if state.signals then
		instances.fire(instance, "AncestryChanged", subject, parent)
	end
	for _, child in state.children or {} do
		announceAncestry(child, subject, parent)
	end
end

local function removeFrom(siblings: { any }, instance: any)
	-- Most are taken out in order, from either end.
	if siblings[#siblings] == instance then
		table.remove(siblings)
	else
		table.remove(siblings, table.find(siblings, instance))
	end
end

function instances.setParent(instance: any, parent: any)
	local state = instance[STATE]
	local old = state.parent
	if old == parent then
		return
	elseif state.locked then
		local function named(other)
			return if other then instances.nameOf(other) else "NULL"
		end
		error(
			`The Parent property of {instances.nameOf(instance)} is locked, current parent: {named(old)}, new parent {named(parent)}`,
			0
		)
	elseif parent == instance then
		error(`Attempt to set {instances.fullName(instance)} as its own parent`, 0)
	elseif parent and instances.isInside(parent, instance) then
		error(
			`Attempt to set parent of {instances.fullName(instance)} to {instances.fullName(parent)} would result in circular reference`,
			0
		)
	end
	if old then
		announceAbove(old, "DescendantRemoving", instance)
		removeFrom(old[STATE].children, instance)
		instances.fire(old, "ChildRemoved", instance)
	end
	if scheduler.context and scheduler.context.moved then
		table.insert(scheduler.context.moved, { instance = instance, former = old })
	end
	state.parent = parent
	if parent then
		local parentState = parent[STATE]
		parentState.children = parentState.children or {}
		table.insert(parentState.children, instance)
	end
	local former = state.world
	settleIn(instance, parent and parent[STATE].world)
	if parent then
		instances.fire(parent, "ChildAdded", instance)
		announceAbove(parent, "DescendantAdded", instance)
	end
	announceAncestry(instance, instance, parent)
	instances.announce(instance, "Parent")
	if former and former ~= state.world then
		former:propertyChanged(instance, "Parent")
	end
end

local function ruin(instance: any)
	local state = instance[STATE]
	state.locked, state.destroyed = true, true
	for name, event in state.signals or {} do
		-- Handlers of its end still have to hear of it.
		if name ~= "Destroying" and name ~= "AncestryChanged" then
			signal.disconnectAll(event)
		end
	end
	for _, child in state.children or {} do
		child[STATE].parent = nil
		ruin(child)
	end
	state.children = nil
end

function instances.destroy(instance: any)
	if instance[STATE].destroyed then
		return
	end
	instances.each(instance, function(member)
		instances.fire(member, "Destroying")
	end)
	instances.setParent(instance, nil)
	ruin(instance)
end

-- Whether a key of the state is a property's value rather than one of this Studio's own fields.
local function isProperty(key: string): boolean
	return string.byte(key) < 97
end

local function isArchivable(instance: any): boolean
	return instance[STATE].Archivable ~= false
end

-- A copy of the subtree without what is not wanted. References into the subtree lead into the copy.
function instances.copy(instance: any, visit: ((any, any) -> ())?, wanted: ((any) -> boolean)?): any
	wanted = wanted or isArchivable
	local copies = {}
	local function copyOne(original: any): any
		local state = original[STATE]
		if not wanted(original) then
			return nil
		end
		local copy = setmetatable({ [STATE] = { class = state.class } }, metatable)
		copies[original] = copy
		local copyState = copy[STATE]
		for key, value in state do
			if isProperty(key) and not (type(value) == "table" and rawget(value, "callback")) then
				copyState[key] = value
			end
		end
		copyState.attributes = state.attributes and table.clone(state.attributes)
		copyState.tags = state.tags and table.clone(state.tags)
		for _, child in state.children or {} do
			local childCopy = copyOne(child)
			if childCopy then
				copyState.children = copyState.children or {}
				table.insert(copyState.children, childCopy)
				childCopy[STATE].parent = copy
			end
		end
		return copy
	end
	local copy = copyOne(instance)
	for original, made in copies do
		for key, value in made[STATE] do
			if isProperty(key) and copies[value] then
				made[STATE][key] = copies[value]
			end
		end
		if visit then
			visit(original, made)
		end
	end
	return copy
end

return instances
