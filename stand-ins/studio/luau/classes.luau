-- Every class of Roblox with its members: what the API declares, joined with what this Studio knows to do.

local types = require("types")
local enums = require("values/enums")
local api = require("api")
local sides = require("sides")
local values = require("values")

local classes = {}

export type Member = {
	name: string,
	kind: "property" | "method" | "event" | "callback",
	type: string?,
	-- "all" may write it, "plugins" only, or "none".
	writer: string?,
	pluginsOnly: boolean,
	-- Set when only the server or only a client may use it.
	sideRule: sides.Rule?,
	default: any,
	-- Whether it is told of an instance that does not differ from a new one.
	shown: boolean?,
	read: ((any) -> any)?,
	write: ((any, any) -> ())?,
	changed: ((any, any, any) -> ())?,
	call: any,
}

-- What a family file in classes/ or services/ may say about a class.
export type Behaviour = {
	-- Values of new instances, where they are not zero, false or empty.
	defaults: { [string]: any }?,
	-- Properties worked out on reading.
	read: { [string]: (any) -> any }?,
	-- Properties that writing does not simply store.
	write: { [string]: (any, any) -> () }?,
	-- Called after a stored property changed, with the instance, the new and the old value.
	changed: { [string]: (any, any, any) -> () }?,
	methods: { [string]: any }?,
	-- Called with each new instance.
	created: ((any) -> ())?,
	-- Called when an instance comes into a data model, and when it leaves it.
	entered: ((any) -> ())?,
	left: ((any) -> ())?,
	-- Called when it, or something above it, got another parent in the same data model.
	moved: ((any) -> ())?,
}

local behaviours: { [string]: { Behaviour } } = {}
local known = {}

function classes.describe(family: { [string]: Behaviour })
	for name, behaviour in family do
		if not api.classes[name] then
			error(`There is no class {name} to describe`, 0)
		end
		behaviours[name] = behaviours[name] or {}
		table.insert(behaviours[name], behaviour)
	end
end

local BLANKS = {
	number = 0,
	string = "",
	boolean = false,
	ContentId = "",
	Vector3 = vector.zero,
	Vector2 = values.Vector2.zero,
	CFrame = values.CFrame.identity,
	Color3 = values.Color3.new(),
	BrickColor = values.BrickColor.new("Medium stone grey"),
	UDim = values.UDim.new(),
	UDim2 = values.UDim2.new(),
	Rect = values.Rect.new(0, 0, 0, 0),
	NumberRange = values.NumberRange.new(0),
	NumberSequence = values.NumberSequence.new(0),
	ColorSequence = values.ColorSequence.new(values.Color3.new(1, 1, 1)),
	Content = values.Content.none,
	Font = values.Font.fromName("LegacyArial"),
}

local function blank(type: string): any
	local enum = string.match(type, "^Enum%.(%w+)$")
	if enum then
		local least
		for _, item in enums[enum]:GetEnumItems() do
			if not least or item.Value < least.Value then
				least = item
			end
		end
		return least
	end
	return BLANKS[type]
end

local MARKS = { ["-"] = "none", ["+"] = "plugins", ["~"] = "all" }

local function readMember(text: string, class: any): Member
	local mark, name, kind, type = string.match(text, "^([%-%+~]?)([%w_]+)([:%(!%?])(.*)$")
	local member = { name = name, pluginsOnly = mark == "~" } :: any
	if kind == ":" then
		member.kind, member.type, member.writer = "property", type, MARKS[mark] or "all"
		member.default = blank(type)
	elseif kind == "(" then
		member.kind = "method"
		member.call = function()
			error(`{class.name}:{name}() is not part of this stand-in Studio yet`, 0)
		end
	else
		member.kind = if kind == "!" then "event" else "callback"
	end
	return member
end

local function applyBehaviour(class: any, behaviour: Behaviour)
	local function own(name: string): Member
		local inherited = class.members[name] or error(`{class.name} has no member {name} to describe`, 0)
		local member = table.clone(inherited)
		class.members[name] = member
		return member
	end
	for name, default in behaviour.defaults or {} do
		own(name).default = default
		class.members[name].shown = true
	end
	for _, part in { "read", "write", "changed" } do
		for name, callback in (behaviour :: any)[part] or {} do
			own(name)[part] = callback
		end
	end
	for name, method in behaviour.methods or {} do
		own(name).call = function(self, ...)
			if types.of(self) ~= "Instance" then
				error(`Expected ':' not '.' calling member function {name}`, 0)
			end
			return method(self, ...)
		end
	end
	for _, moment in { "created", "entered", "left", "moved" } do
		if (behaviour :: any)[moment] then
			class[moment] = table.clone(class[moment])
			table.insert(class[moment], (behaviour :: any)[moment])
		end
	end
end

local function restrict(class: any, name: string, rule: sides.Rule)
	local member = table.clone(class.members[name] or error(`{class.name} has no member {name} to restrict`, 0))
	local call = member.call
	member.sideRule = rule
	member.call = call and function(...)
		sides.check(rule)
		return call(...)
	end
	class.members[name] = member
end

function classes.get(name: string): any
	local class = known[name]
	local text = api.classes[name]
	if class or not text then
		return class
	end
	local parentName, marks, members = string.match(text, "^(%w*)|(%w*)|(.*)$")
	local parent = classes.get(parentName)
	class = {
		name = name,
		creatable = string.find(marks, "c", 1, true) ~= nil,
		service = string.find(marks, "s", 1, true) ~= nil,
		-- Studio's own screens are closed to the game's scripts.
		pluginsOnly = name == "CoreGui",
		members = if parent then table.clone(parent.members) else {},
		ancestors = if parent then table.clone(parent.ancestors) else {},
		created = if parent then parent.created else {},
		entered = if parent then parent.entered else {},
		left = if parent then parent.left else {},
		moved = if parent then parent.moved else {},
	}
	class.ancestors[name] = true
	for member in string.gmatch(members, "[^,]+") do
		local read = readMember(member, class)
		class.members[read.name] = read
	end
	for _, behaviour in behaviours[name] or {} do
		applyBehaviour(class, behaviour)
	end
	for memberName, rule in sides.rulesOf(name) do
		restrict(class, memberName, rule)
	end
	known[name] = class
	return class
end

function classes.readDescribed()
	for name in behaviours do
		classes.get(name)
	end
end

-- Each type's way of taking a value: the value as the property keeps it, or nothing when it does not fit.
local fitters = {}

local function enumFitter(enum)
	return function(value, actual)
		if actual == "EnumItem" then
			return if value.EnumType == enum then value else nil
		elseif actual == "string" then
			return enum:FromName(value)
		end
		return if actual == "number" then enum:FromValue(value) else nil
	end
end

-- Several classes may be named, parted by slashes.
local function instanceFitter(type)
	local options = string.split(type, "/")
	return function(value, actual)
		for _, option in options do
			if actual == option or actual == "Instance" and value:IsA(option) then
				return value
			end
		end
		return nil
	end
end

local function textFitter(value, actual)
	if actual == "number" or actual == "string" then
		return tostring(value)
	end
	return if actual == "Content" then value.Uri or "" else nil
end

local function fitterOf(type)
	local enumName = string.match(type, "^Enum%.(%w+)$")
	if enumName then
		return enumFitter(enums[enumName])
	elseif type == "string" or type == "ContentId" then
		return textFitter
	elseif type == "number" then
		return function(value, actual)
			return if actual == "string" then tonumber(value) else nil
		end
	end
	return instanceFitter((string.gsub(type, "%?$", "")))
end

function classes.convert(member: Member, value: any): any
	local type = member.type :: string
	local actual = types.of(value)
	if actual == type or type == "unknown" or value == nil and string.byte(type, -1) == 63 then
		return value
	end
	fitters[type] = fitters[type] or fitterOf(type)
	local fitting = fitters[type](value, actual)
	if fitting == nil and actual == "string" and string.find(type, "^Enum%.") then
		error(`Invalid value "{value}" for enum {string.sub(type, 6)}`, 0)
	elseif fitting == nil then
		error(`Unable to assign property {member.name}. {string.gsub(type, "%?$", "")} expected, got {actual}`, 0)
	end
	return fitting
end

return classes
